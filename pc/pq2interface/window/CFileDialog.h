// The dialog in which a person chooses a drill file, and how often it is repeated.
#pragma once

#include "Configuration.h"

#include <QFileDialog>

class QCheckBox;
class QDoubleSpinBox;
class QSpinBox;

class CFileDialog : public QFileDialog
{
public:
    explicit CFileDialog(QWidget* parent);

    // Only the members about file, copies and swapping count.
    void fillFrom(const SProgramSettings& settings);
    void storeIn(SProgramSettings& settings) const;

private:
    void hideEvent(QHideEvent* event) override;

    QCheckBox* const mpSwap;
    QSpinBox* const mpCountX;
    QDoubleSpinBox* const mpOffsetX;
    QSpinBox* const mpCountY;
    QDoubleSpinBox* const mpOffsetY;
};
