// How much memory and how many open files a program has, early and late in the life of each of its processes.
#pragma once

#include <QString>

#include <map>

class Sizes
{
public:
    Sizes(QString name, int limitMb) : mName(std::move(name)), mLimitMb(limitMb) { }

    QString sample(qint64 pid); // answers the name and the KB of its own data
    void report() const;

private:
    struct Size {
        int ownKb; // resident, without the pages of files and shared memory, which come in at their first use
        int files;
    };
    struct Life {
        Size early, late;
        int growthKb() const { return late.ownKb - early.ownKb; }
    };

    const QString mName;
    const int mLimitMb;            // 0: none
    std::map<qint64, Life> mLives; // by process id
    int mPeakKb = 0;
};
