// The displays of a head, and what its card says.
#include "CMirrorGroup.h"

#include "CNumberDisplay.h"
#include "CPQ2_Data.h"
#include "Widgets.h"
#include "z7tScannerCard.h"

#include <QGridLayout>

namespace {

constexpr int cDecimals = 3;

// In mm. Only a laser system has cards.
QPointF mirrorPosition(int head)
{
    const SConfiguration configuration = pq2Data().configuration.get();
    if (configuration.CncType != eLaserSystem)
        return {};
    const u32 card = u32(head) + 1;
    const double scale = configuration.HEAD[head].SCALE;
    i32 encoderX = 0;
    i32 encoderY = 0;
    n_get_encoder(card, &encoderX, &encoderY);
    return { n_get_value(card, eScannerMirrorX) / scale - cMirrorEncoderFactor * encoderX,
             n_get_value(card, eScannerMirrorY) / scale - cMirrorEncoderFactor * encoderY };
}

} // namespace

CMirrorGroup::CMirrorGroup(int head, const QString& title)
    : QGroupBox(title),
      mHead(head),
      mpX(new CNumberDisplay(10, "0.000")),
      mpY(new CNumberDisplay(10, "0.000")),
      mpHoles(new CNumberDisplay(10, "0")),
      mpTool(new CNumberDisplay(2, "0")),
      mpStripe(new CNumberDisplay(2, "0")),
      mpError(lamp(":/error_red", ":/error_black"))
{
    auto* const grid = new QGridLayout(this);
    grid->setHorizontalSpacing(2);
    const auto add = [grid](const char* name, CNumberDisplay* display, int row, int column, int width) {
        grid->addWidget(boldLabel(name), row, column, Qt::AlignRight);
        grid->addWidget(display, row, column + 1, 1, width);
    };
    add("X ", mpX, 0, 0, 3);
    add("Y ", mpY, 1, 0, 3);
    add("H# ", mpHoles, 2, 0, 3);
    add("T# ", mpTool, 3, 0, 1);
    add("S# ", mpStripe, 3, 2, 1);

    auto* const lamps = new QVBoxLayout;
    lamps->setSpacing(0);
    lamps->addWidget(mpError);
    lamps->addWidget(lamp(":/on_yellow", ":/on_black"));
    grid->addLayout(lamps, 4, 1);
    grid->setRowStretch(5, 1);
}

void CMirrorGroup::updateValues()
{
    SHeadState& head = pq2Data().heads[mHead];
    const QPointF mirror = mirrorPosition(mHead);
    head.mirrorX = mirror.x();
    head.mirrorY = mirror.y();

    mpX->showNumber(mirror.x(), cDecimals);
    mpY->showNumber(mirror.y(), cDecimals);
    mpHoles->showNumber(head.holeCounter);
    mpTool->showNumber(head.currentTool);
    mpStripe->showNumber(head.stripeIndex);
    mpError->setChecked(head.errorFlag != 0);
}
