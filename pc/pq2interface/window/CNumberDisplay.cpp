// Size and painting of the LCD.
#include "CNumberDisplay.h"

#include <QPainter>

namespace {

// Pixels. Smaller digits fall apart into their segments.
constexpr int cDigitWidth = 13;
constexpr int cHeight = 30;
constexpr int cMinWidth = 50;
constexpr int cMargin = 13;

} // namespace

CNumberDisplay::CNumberDisplay(int digits, const QString& initialText) : mDigits(digits)
{
    setSegmentStyle(Flat);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    showText(initialText);
}

QSize CNumberDisplay::sizeHint() const
{
    return { std::max(mDigits * cDigitWidth + cMargin, cMinWidth), cHeight };
}

void CNumberDisplay::showText(const QString& text)
{
    if (text == mText)
        return;
    mText = text;
    setDigitCount(std::max(mDigits, text.size()));
    display(text);
}

// Seven segments make no question mark: the base class leaves the display empty.
void CNumberDisplay::paintEvent(QPaintEvent* event)
{
    QLCDNumber::paintEvent(event);
    if (mText != mcUnknown)
        return;
    QPainter painter(this);
    QFont large = font();
    large.setPixelSize(cHeight * 2 / 3);
    painter.setFont(large);
    painter.drawText(rect().adjusted(0, 0, -cMargin / 2, 0), Qt::AlignRight | Qt::AlignVCenter, mText);
}
