#include "CMessageBox.h"

#include "CPQ2_Data.h"

#include <QPlainTextEdit>
#include <QVBoxLayout>

namespace {

constexpr int cMaxBlocks = 500;

} // namespace

CMessageBox::CMessageBox(const QString&, QWidget*) : mpPane(new QPlainTextEdit("MessageBox"))
{
    mpPane->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    auto* const layout = new QVBoxLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(mpPane);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    hide();

    connect(this, &CMessageBox::signalShowMessage, this, &CMessageBox::slotShowMessage);
    setMessageLog([this](int level, const QString& text) { showMessage(level, text); });
}

CMessageBox::~CMessageBox()
{
    setMessageLog({});
}

void CMessageBox::slotShowMessage(const int, const QString& aStr)
{
    if (mpPane->blockCount() > cMaxBlocks)
        mpPane->clear();
    mpPane->appendPlainText(aStr);
    pq2Data().newMessage = true;
}
