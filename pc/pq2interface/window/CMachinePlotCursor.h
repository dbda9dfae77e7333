// Marks the stage in the plot. It draws on a widget of its own that covers only its lines, so the curves beneath are
// never drawn again because the stage has moved.
#pragma once

#include <QPen>
#include <QPointer>
#include <QWidget>

class QwtPlotCanvas;

class CMachinePlotCursor : public QObject
{
    Q_OBJECT

public:
    explicit CMachinePlotCursor(QwtPlotCanvas* canvas); // its parent

    void setEnabled(bool on);
    void setPen(const QPen& pen);

    virtual void updateDisplay();
    void drawCursor(QPainter* painter) const;
    QRect canvasRect() const;
    QVector<QLine> lines() const; // in pixels of the canvas

    bool eventFilter(QObject* watched, QEvent* event) override;

public slots:
    // In mm. A cross-hair; or the scanner's field, `acWidth` to each side, with the cross of the beam.
    void setCursorPosition(QPointF acrPosition);
    void setCursorPosition(QPointF acrPosition, QPointF acrScannerPosition, double acWidth);

private:
    class CMachinePlotCursorWidget;

    QPoint toPixels(QPointF position) const;

    QwtPlotCanvas& mCanvas;
    QPointer<CMachinePlotCursorWidget> mpOverlay; // only while there is something to see
    bool mEnabled = false;
    QPen mPen;

    // Pixels
    bool mSingle = true; // the cross-hair
    QPoint mStage = { -1, -1 };
    QPoint mScanner = { -1, -1 };
    QPoint mHalfField = { 100, 100 };
};
