// An LCD that never keeps an old number because the new one is too long, and that can say that it knows none.
#pragma once

#include <QLCDNumber>

class CNumberDisplay : public QLCDNumber
{
    Q_OBJECT

public:
    CNumberDisplay(int digits, const QString& initialText);

    // Each repaints only after a change.
    void showNumber(double value, int decimals = 0) { showText(QString::number(value, 'f', decimals)); }
    void showUnknown() { showText(mcUnknown); }

    QString text() const { return mText; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    static constexpr char mcUnknown[] = "???";

    void showText(const QString& text);

    const int mDigits; // at least; more are squeezed into the same room
    QString mText;
};
