// A log file for the code under test, and what stands in it.
#pragma once

#include "ICLogfile.h"
#include "TestFiles.h"

#include <memory>

class TestLog
{
public:
    explicit TestLog(unsigned int mode = 0) : mLog(ICLogfile::createLogfile(ICLogfile::E_FileLog, "test.log", mode)) { }

    ICLogfile* get() const { return mLog.get(); }
    ICLogfile* operator->() const { return get(); }

    std::string text() const { return contentOf(mLog->fileName()); }
    bool contains(const std::string& part) const { return text().find(part) != std::string::npos; }

    // Without the one that begins every log.
    QStringList lines() const
    {
        return QString::fromLatin1(readFile(mLog->fileName())).split('\n', Qt::SkipEmptyParts).mid(1);
    }

private:
    const std::unique_ptr<ICLogfile> mLog;
};
