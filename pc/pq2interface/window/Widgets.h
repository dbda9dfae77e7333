// What several groups are made of.
#pragma once

#include "CIconButton.h"

#include <QLabel>

constexpr int cLedSize = 24; // pixels

inline QLabel* boldLabel(const QString& text)
{
    auto* const label = new QLabel(text);
    label->setFont(QFont("Times", 10, QFont::Bold));
    return label;
}

// Only the window switches it.
inline CIconButton* lamp(const QString& onImage, const QString& offImage, const QString& toolTip = {})
{
    auto* const button = new CIconButton(onImage, offImage, 24, 32);
    button->setEnabled(false);
    button->setToolTip(toolTip);
    return button;
}

inline QIcon ledIcon()
{
    return iconOf(":/square_yellow_24x24", ":/square_off_24x24");
}
