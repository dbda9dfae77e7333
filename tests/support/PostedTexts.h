// The message board, for tests that look at what is posted there.
#pragma once

#include <QStringList>

#include <memory>
#include <utility>

#include "CMessageBoardHelper.h"
#include "ICLogfile.h"

// All that is posted on the message board while it lives.
class CPostedTexts
{
public:
    CPostedTexts() : mLog(ICLogfile::createLogfile(ICLogfile::E_NullLog, "", 0))
    {
        CMessageBoardHelper::setObserver([this](const QString& text) { mTexts.append(text); });
    }
    ~CPostedTexts() { CMessageBoardHelper::setObserver({}); }
    CPostedTexts(const CPostedTexts&) = delete;
    CPostedTexts& operator=(const CPostedTexts&) = delete;

    ICLogfile* log() const { return mLog.get(); }
    QStringList take() { return std::exchange(mTexts, {}); }

private:
    std::unique_ptr<ICLogfile> mLog;
    QStringList mTexts;
};
