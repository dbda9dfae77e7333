// The curves of the plot and how they look.
#include "CMachinePlot.h"

#include "CMachinePlotCursor.h"

#include <QHBoxLayout>
#include <qwt_plot.h>
#include <qwt_plot_canvas.h>
#include <qwt_plot_curve.h>
#include <qwt_plot_grid.h>
#include <qwt_plot_zoomer.h>
#include <qwt_scale_widget.h>
#include <qwt_symbol.h>

namespace {

constexpr QRectF cFirstArea(0, 0, 800, 800); // until the controller's limits are known
constexpr double cFirstMargin = 1;
constexpr double cMargin = 10;
constexpr QColor cCursorColour(48, 52, 58); // darker than the grid

// Pixels
constexpr int cMinWidth = 240;
constexpr int cMinHeight = 120;

} // namespace

CMachinePlot::CMachinePlot(const QString& title, bool isLaserSystem)
    : QGroupBox(title), mIsLaserSystem(isLaserSystem), mpPlot(new QwtPlot)
{
    auto* const layout = new QHBoxLayout(this);
    layout->addStretch();
    layout->addWidget(mpPlot, 1);
    layout->addStretch();

    auto* const canvas = static_cast<QwtPlotCanvas*>(mpPlot->canvas());
    canvas->setPaintAttribute(QwtPlotCanvas::HackStyledBackground);
    canvas->setPaintAttribute(QwtPlotCanvas::BackingStore);
    mpPlot->setWindowTitle(title);
    mpPlot->setCanvasBackground(Qt::white);
    mpPlot->setStyleSheet("background-color:white;");
    mpPlot->setMinimumHeight(cMinHeight);
    addGrid();
    addCurves();
    showArea(cFirstArea, cFirstMargin);

    mpCursor = new CMachinePlotCursor(canvas);
    mpCursor->setPen(QPen(cCursorColour, 2));
    mpZoomer = new QwtPlotZoomer(QwtPlot::xBottom, QwtPlot::yLeft, canvas);
    refreshPlot();
}

void CMachinePlot::addGrid()
{
    auto* const grid = new QwtPlotGrid;
    grid->enableXMin(true);
    grid->enableYMin(true);
    grid->setMajorPen(Qt::darkGray, 0, Qt::DotLine);
    grid->setMinorPen(Qt::lightGray, 0, Qt::DotLine);
    grid->attach(mpPlot);
}

// Later ones are drawn over earlier ones.
void CMachinePlot::addCurves()
{
    const auto add = [this](const char* title, const QPen& pen) {
        auto* const curve = new QwtPlotCurve(title);
        curve->setPen(pen);
        curve->attach(mpPlot);
        return curve;
    };
    mpMachine = add("MACHINE", QPen(Qt::black, 1, Qt::DashDotDotLine));
    mpStripe = add("STRIPE", QPen(Qt::green, mIsLaserSystem ? 1 : 3, Qt::DashDotDotLine));
    mpMirror = add("MIRROR", QPen(Qt::blue, 2));
    mpHoles = add("HOLES", Qt::NoPen);
    mpHoles->setStyle(QwtPlotCurve::NoCurve);
    mpHoles->setSymbol(new QwtSymbol(QwtSymbol::Ellipse, QBrush(Qt::yellow), QPen(Qt::red, 2), QSize(4, 4)));
    if (mIsLaserSystem) {
        mpMachine->setBrush(QBrush(Qt::gray, Qt::Dense6Pattern));
        mpStripe->setBrush(QBrush(Qt::green, Qt::Dense6Pattern));
    }
}

void CMachinePlot::showArea(const QRectF& area, double margin)
{
    mpMachine->setSamples(outlineOf(area));
    mpPlot->setAxisScale(QwtPlot::xBottom, area.left() - margin, area.right() + margin);
    mpPlot->setAxisScale(QwtPlot::yLeft, area.top() - margin, area.bottom() + margin);
    mShownSize = area.size() + QSizeF(margin, margin) * 2;
}

// The row of groups makes the window wide. The plot takes only so much of that width that a square stays a square.
void CMachinePlot::keepProportions()
{
    const int scaleWidth = mpPlot->axisWidget(QwtPlot::yLeft)->sizeHint().width();
    const int scaleHeight = mpPlot->axisWidget(QwtPlot::xBottom)->sizeHint().height();
    const double canvasWidth = (mpPlot->height() - scaleHeight) * std::abs(mShownSize.width() / mShownSize.height());
    mpPlot->setMaximumWidth(int(qBound<double>(cMinWidth, scaleWidth + canvasWidth, QWIDGETSIZE_MAX)));
}

void CMachinePlot::setMachineArea(const QRectF& area)
{
    showArea(area, cMargin);
}

void CMachinePlot::setMeanderPath(const SMeander& meander)
{
    mpStripe->setSamples(meanderOutline(meander));
    mpMirror->setSamples(meanderPath(meander));
}

void CMachinePlot::refreshPlot()
{
    mpZoomer->setZoomBase(true); // replots first
    keepProportions();
}

void CMachinePlot::updatePosition(tPQ2_f64 aX, tPQ2_f64 aY)
{
    mpCursor->setCursorPosition({ aX, aY });
}

void CMachinePlot::updatePosition(tPQ2_f64 aX, tPQ2_f64 aY, tPQ2_f64 aSX, tPQ2_f64 aSY, tPQ2_f64 aWidth)
{
    if (mIsLaserSystem)
        updatePosition(aX, aY);
    else
        mpCursor->setCursorPosition({ aX, aY }, { aSX, aSY }, aWidth);
}

void CMachinePlot::updateProgram(QRectF aArea, const QVector<tPQ2_f64>& aX, const QVector<tPQ2_f64>& aY,
                                 tPQ2_f64 aStripeWidth)
{
    mpStripe->setSamples(aX.isEmpty() ? QPolygonF() : stripePath(aArea, aStripeWidth));
    mpStripe->setBaseline(aArea.top()); // where the filling of the open path ends
    if (!mIsLaserSystem)
        mpHoles->setSamples(aX, aY);
    mpPlot->replot();
}
