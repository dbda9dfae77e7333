// Qt makes some of its tables at their first use, and the end of a program destroys the youngest things first. A host's
// global, which saves its file or writes its log when it is destroyed, would find them gone. So they are made when this
// library is loaded, before any global of its users.
#include <QCalendar>
#include <QTextCodec>

namespace {

[[maybe_unused]] const QTextCodec* const cCodec = QTextCodec::codecForName("UTF-8");
[[maybe_unused]] const QCalendar cCalendar;

} // namespace
