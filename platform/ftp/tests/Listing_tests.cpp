// The lines that servers list directories with. The commands are tested through the PC client, against a real server.
#include "QUrlInfo.h"

#include <gtest/gtest.h>

TEST(Listing, IsReadInTheFormsThatUnixServersUse)
{
    const struct {
        const char* line;
        const char* entry;
    } cases[] = {
        { "-rw-r--r--   1 root  wheel  1234 Jan 10 10:43 a.txt",
          "file [a.txt] 644 root:wheel 1234 2027-01-10T10:43:00" },
        { "drwxrwxrwt 2 0 0 4096 Dec 26 9:05 of last year", "dir [of last year] 777 0:0 4096 2026-12-26T09:05:00" },
        { "-rwSr-----+ 1 a b 5000000000 Feb  3  2019  5 Mar 4 2020 x ",
          "file [ 5 Mar 4 2020 x ] 640 a:b 5000000000 2019-02-03T00:00:00" },
        { "lrwxrwxrwx 1 a b 7 May 01 2020 my bin -> usr/bin", "link [my bin] 777 a:b 7 2020-05-01T00:00:00" },
        { "-r-------- 1 owner 12 May 01 2020 a -> b", "file [a -> b] 400 owner: 12 2020-05-01T00:00:00" },
        { "crw-rw-rw- 1 a b 1,   3 May 01 2020 null", "other [null] 666 a:b 0 2020-05-01T00:00:00" },
        { "total 12", "" },
    };
    for (const auto& [line, entry] : cases) {
        const QUrlInfo info = QUrlInfo::fromListing(line, QDateTime(QDate(2027, 1, 10), QTime(8, 0)));
        const char* const kind = info.isFile() ? "file" : info.isDir() ? "dir" : info.isSymLink() ? "link" : "other";
        const QString text =
            QString("%1 [%2] %3 %4:%5 %6 %7")
                .arg(kind, info.name(), QString::number(info.permissions(), 8), info.owner(), info.group(),
                     QString::number(info.size()), info.lastModified().toString(Qt::ISODate));
        EXPECT_EQ(info.isValid() ? text.toStdString() : "", entry) << line;
    }
}
