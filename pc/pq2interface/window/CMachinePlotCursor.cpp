// The lines of the cursor, and the masked widget that shows them.
#include "CMachinePlotCursor.h"

#include <QPaintEvent>
#include <QPainter>
#include <qwt_plot.h>
#include <qwt_plot_canvas.h>

namespace {

constexpr double cFarOutside = 1e6; // pixels; a deep zoom puts positions beyond every int

} // namespace

class CMachinePlotCursor::CMachinePlotCursorWidget : public QWidget
{
public:
    CMachinePlotCursorWidget(const CMachinePlotCursor& owner, QWidget* canvas) : QWidget(canvas), mOwner(owner)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAttribute(Qt::WA_NoSystemBackground);
        setFocusPolicy(Qt::NoFocus);
        hide();
    }

    // All lines are level or upright, so each is a thin rectangle.
    void updateMask()
    {
        const int reach = mOwner.mPen.width() / 2;
        QRegion region;
        for (const QLine& line : mOwner.lines())
            region += QRect(line.p1(), line.p2()).adjusted(-reach, -reach, reach, reach) & rect();
        if (region != mask()) {
            setMask(region);
            update();
        }
        setVisible(!region.isEmpty());
    }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        QPainter painter(this);
        painter.setClipRegion(event->region());
        painter.setPen(mOwner.mPen);
        mOwner.drawCursor(&painter);
    }

private:
    const CMachinePlotCursor& mOwner;
};

CMachinePlotCursor::CMachinePlotCursor(QwtPlotCanvas* canvas) : QObject(canvas), mCanvas(*canvas)
{
    if (canvas->focusPolicy() == Qt::NoFocus)
        canvas->setFocusPolicy(Qt::WheelFocus);
    canvas->installEventFilter(this);
    setEnabled(true);
}

void CMachinePlotCursor::setEnabled(bool on)
{
    mEnabled = on;
    updateDisplay();
}

void CMachinePlotCursor::setPen(const QPen& pen)
{
    mPen = pen;
    delete mpOverlay;
    updateDisplay();
}

void CMachinePlotCursor::setCursorPosition(QPointF acrPosition)
{
    mSingle = true;
    mStage = toPixels(acrPosition);
    updateDisplay();
}

void CMachinePlotCursor::setCursorPosition(QPointF acrPosition, QPointF acrScannerPosition, double acWidth)
{
    mSingle = false;
    mStage = toPixels(acrPosition);
    mScanner = toPixels(acrScannerPosition);
    const QPoint half = toPixels(acrPosition + QPointF(acWidth, acWidth)) - mStage;
    mHalfField = { std::abs(half.x()), std::abs(half.y()) };
    updateDisplay();
}

QPoint CMachinePlotCursor::toPixels(QPointF position) const
{
    const auto pixel = [this](QwtPlot::Axis axis, double mm) {
        return int(qBound(-cFarOutside, mCanvas.plot()->transform(axis, mm), cFarOutside));
    };
    return { pixel(QwtPlot::xBottom, position.x()), pixel(QwtPlot::yLeft, position.y()) };
}

void CMachinePlotCursor::updateDisplay()
{
    if (!mCanvas.isVisible() || !mEnabled || mPen.style() == Qt::NoPen) {
        delete mpOverlay;
        return;
    }
    if (!mpOverlay) {
        mpOverlay = new CMachinePlotCursorWidget(*this, &mCanvas);
        mpOverlay->resize(mCanvas.size());
    }
    mpOverlay->updateMask();
}

QRect CMachinePlotCursor::canvasRect() const
{
    return mCanvas.contentsRect();
}

// Each from left to right or from top to bottom.
QVector<QLine> CMachinePlotCursor::lines() const
{
    const QRect field = mSingle ? canvasRect() : QRect(mStage - mHalfField, mStage + mHalfField);
    const auto level = [&](int y) { return QLine(field.left(), y, field.right(), y); };
    const auto upright = [&](int x) { return QLine(x, field.top(), x, field.bottom()); };
    if (mSingle)
        return { upright(mStage.x()), level(mStage.y()) };
    return { upright(field.left()), level(field.bottom()), upright(field.right()),
             level(field.top()),    level(mScanner.y()),   upright(mScanner.x()) };
}

void CMachinePlotCursor::drawCursor(QPainter* painter) const
{
    painter->drawLines(lines());
}

bool CMachinePlotCursor::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize && mpOverlay)
        mpOverlay->resize(static_cast<QResizeEvent*>(event)->size());
    return false;
}
