// Qt's own file dialog with one more panel.
#include "CFileDialog.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QCompleter>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

namespace {

QSpinBox* createCount()
{
    auto* const box = new QSpinBox;
    box->setRange(0, 10);
    return box;
}

QDoubleSpinBox* createOffset()
{
    auto* const box = new QDoubleSpinBox;
    box->setRange(1, 200);
    box->setValue(100);
    return box;
}

} // namespace

CFileDialog::CFileDialog(QWidget* parent)
    : QFileDialog(parent),
      mpSwap(new QCheckBox(tr("SWAP X-Y"))),
      mpCountX(createCount()),
      mpOffsetX(createOffset()),
      mpCountY(createCount()),
      mpOffsetY(createOffset())
{
    setOption(DontUseNativeDialog); // which has no layout to extend
    setFileMode(ExistingFile);
    setLabelText(LookIn, tr("open production file"));
    setNameFilter(tr("Image Files (*.gdo *.sml *.gbx )"));

    auto* const panel = new QGroupBox(tr(" STEP AND REPEAT "), this);
    auto* const line = new QHBoxLayout(panel);
    const auto add = [line](const QString& label, QWidget* field) {
        line->addStretch();
        line->addWidget(new QLabel(label));
        line->addWidget(field);
    };
    line->addWidget(mpSwap);
    add("X-COUNT (0=no): ", mpCountX);
    add(tr("X-OFFSET [mm]: "), mpOffsetX);
    add(tr("Y-COUNT (0=no): "), mpCountY);
    add(tr("Y-OFFSET [mm]: "), mpOffsetY);

    if (auto* const grid = qobject_cast<QGridLayout*>(layout()))
        grid->addWidget(panel, grid->rowCount(), 0, 3, 3);
    else
        panel->hide(); // the configured values pass through it
}

// After Return, Qt leaves the list of completions standing, and that would take all keys and the next click.
void CFileDialog::hideEvent(QHideEvent* event)
{
    for (const QLineEdit* const edit : findChildren<QLineEdit*>()) {
        if (edit->completer())
            edit->completer()->popup()->hide();
    }
    QFileDialog::hideEvent(event);
}

void CFileDialog::fillFrom(const SProgramSettings& settings)
{
    setDirectory(settings.LastFilePath);
    mpSwap->setChecked(settings.ROTATE != 0);
    mpCountX->setValue(settings.STEPS_X);
    mpCountY->setValue(settings.STEPS_Y);
    mpOffsetX->setValue(settings.STEPWIDTH_X);
    mpOffsetY->setValue(settings.STEPWIDTH_Y);
}

// A typed path may lead out of the directory that the dialog shows.
void CFileDialog::storeIn(SProgramSettings& settings) const
{
    const QFileInfo file(selectedFiles().value(0));
    settings.LastGerberFileName = file.fileName();
    settings.LastFilePath = file.absolutePath();
    settings.ROTATE = mpSwap->isChecked();
    settings.STEPS_X = mpCountX->value();
    settings.STEPS_Y = mpCountY->value();
    settings.STEPWIDTH_X = mpOffsetX->value();
    settings.STEPWIDTH_Y = mpOffsetY->value();
}
