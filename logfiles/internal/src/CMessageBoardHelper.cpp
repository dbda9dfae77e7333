#include "CMessageBoardHelper.h"

#include "CMessageBoard.h"
#include "ICLogfile.h"

namespace {

void post(const char* kind, const QString& text, ICLogfile* log, unsigned int mask)
{
    if (!log || (mask != 0 && !log->doTrace(mask)))
        return;
    log->postText(QLatin1String(kind) + QString(text).replace(QLatin1Char('\n'), QLatin1Char(' ')));
}

} // namespace

void CMessageBoardHelper::setCritical(const QString& text, ICLogfile* log, unsigned int mask)
{
    post("Error, ", text, log, mask);
}

void CMessageBoardHelper::setWarning(const QString& text, ICLogfile* log, unsigned int mask)
{
    post("Warning, ", text, log, mask);
}

void CMessageBoardHelper::setInfo(const QString& text, ICLogfile* log, unsigned int mask)
{
    post("Info, ", text, log, mask);
}

void CMessageBoardHelper::setDebugCritical(const QString& text, ICLogfile* log)
{
    post("Error, ", text, log, eTraceDebug);
}

void CMessageBoardHelper::setDebugWarning(const QString& text, ICLogfile* log)
{
    post("Warning, ", text, log, eTraceDebug);
}

void CMessageBoardHelper::setFormDebugWarning(const QString& text, ICLogfile* log)
{
    post("Warning, ", text, log, eTraceForms);
}

void CMessageBoardHelper::setObserver(Observer observer)
{
    CMessageBoard::setObserver(std::move(observer));
}
