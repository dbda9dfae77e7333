// The machine from above, in mm: working area, meander, the product's stripes and holes, and the stage. Dragging zooms
// in, the right button zooms out. Every curve owns its points, so none depends on what the engine does meanwhile.
#pragma once

#include "PQ2_Interface.h"
#include "PlotPaths.h"

#include <QGroupBox>

class CMachinePlotCursor;
class QwtPlot;
class QwtPlotCurve;
class QwtPlotZoomer;

class CMachinePlot : public QGroupBox
{
    Q_OBJECT

public:
    CMachinePlot(const QString& title, bool isLaserSystem); // which shows no holes and no scanner field

    // These two are seen after the next refreshPlot, which also makes the area the base of the zoom.
    void setMachineArea(const QRectF& area);
    void setMeanderPath(const SMeander& meander);
    void refreshPlot();

public slots:
    void updatePosition(tPQ2_f64 aX, tPQ2_f64 aY);
    void updatePosition(tPQ2_f64 aX, tPQ2_f64 aY, tPQ2_f64 aSX, tPQ2_f64 aSY, tPQ2_f64 aWidth);
    // The vectors are shared, not copied.
    void updateProgram(QRectF aArea, const QVector<tPQ2_f64>& aX, const QVector<tPQ2_f64>& aY, tPQ2_f64 aStripeWidth);

protected:
    void resizeEvent(QResizeEvent*) override { keepProportions(); }

private:
    void addGrid();
    void addCurves();
    void showArea(const QRectF& area, double margin);
    void keepProportions();

    const bool mIsLaserSystem;
    QSizeF mShownSize;     // of the area with its margins
    QwtPlot* const mpPlot; // owns all the rest
    QwtPlotCurve* mpMachine = nullptr;
    QwtPlotCurve* mpStripe = nullptr;
    QwtPlotCurve* mpMirror = nullptr;
    QwtPlotCurve* mpHoles = nullptr;
    CMachinePlotCursor* mpCursor = nullptr;
    QwtPlotZoomer* mpZoomer = nullptr;
};
