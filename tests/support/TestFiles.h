// Files that tests write and read, and how a failed comparison shows a text.
#pragma once

#include <QByteArray>
#include <QDir>
#include <QFile>
#include <QString>

#include <gtest/gtest.h>

#include <string>

inline std::ostream& operator<<(std::ostream& out, const QString& text)
{
    return out << '"' << text.toStdString() << '"';
}

// Makes a missing directory, too.
inline void writeFile(const QString& path, const QByteArray& content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << qPrintable(path);
    file.write(content);
}

inline QByteArray readFile(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
    return file.readAll();
}

// The same for a file that needn't be there yet: then it is empty.
inline std::string contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : std::string();
}

// What was in the unreadable files that were renamed to make room at this path, the oldest first.
inline QByteArrayList contentsSetAside(const QString& path)
{
    const QFileInfo info(path);
    QByteArrayList contents;
    for (const QFileInfo& file : info.dir().entryInfoList({ info.fileName() + ".unreadable-*" }))
        contents += readFile(file.filePath());
    return contents;
}
