// One entry of a directory on an FTP server.
#pragma once

#include "z7Export.h"

#include <QDateTime>
#include <QMetaType>
#include <QString>

class Z7_EXPORT QUrlInfo
{
public:
    // From a line of a listing in the form of "ls -l". Not valid when the line is no entry, like "total 12".
    // A recent entry names no year; it is the one that puts it before `now`, give or take the server's time zone.
    static QUrlInfo fromListing(const QString& line, const QDateTime& now = QDateTime::currentDateTime());

    bool isValid() const { return !mName.isEmpty(); }
    QString name() const { return mName; } // of a link: its own
    bool isDir() const { return mKind == 'd'; }
    bool isFile() const { return mKind == '-'; }
    bool isSymLink() const { return mKind == 'l'; }
    int permissions() const { return mPermissions; } // 0644
    QString owner() const { return mOwner; }
    QString group() const { return mGroup; }
    qint64 size() const { return mSize; }
    QDateTime lastModified() const { return mLastModified; } // by the server's clock

private:
    QString mName;
    QChar mKind;
    int mPermissions = 0;
    QString mOwner;
    QString mGroup;
    qint64 mSize = 0;
    QDateTime mLastModified;
};

Q_DECLARE_METATYPE(QUrlInfo)
