// Seeded chance for tests of files: texts that XML has to take care with, and the ways in which files get damaged.
#pragma once

#include <QByteArray>
#include <QString>

#include <random>

class Dice
{
public:
    explicit Dice(unsigned seed) : mEngine(seed) { }

    int below(int count) { return static_cast<int>(mEngine() % static_cast<unsigned>(count)); }
    bool flip() { return below(2) == 0; }

    template<typename List>
    auto oneOf(const List& list)
    {
        return list[below(static_cast<int>(std::size(list)))];
    }

    QString text()
    {
        static const char* const cTexts[] = { "",    "0x1f",           "-7",        " 12 ",     "a<b&c>\"'",
                                              "]]>", "two\r\nlines\t", "%1 %s\x01", "Jürgen 中" };
        return oneOf(cTexts);
    }

    // Cut off, or with a piece missing, doubled or changed.
    QByteArray damaged(QByteArray bytes)
    {
        const int at = below(bytes.size());
        const int length = 2 * (1 + below(40)); // whole characters of UTF-16
        switch (below(4)) {
        case 0:
            return bytes.left(at);
        case 1:
            return bytes.remove(at, length);
        case 2:
            return bytes.insert(at, bytes.mid(at, length));
        default:
            return bytes.replace(at, 1, QByteArray(1, static_cast<char>(below(256))));
        }
    }

private:
    std::mt19937 mEngine;
};
