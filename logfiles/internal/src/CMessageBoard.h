// The one message board of the process, behind all log objects.
#pragma once

#include "CMessageBoardHelper.h"

namespace CMessageBoard {

void post(const QString& text);
void setObserver(CMessageBoardHelper::Observer observer);

} // namespace CMessageBoard
