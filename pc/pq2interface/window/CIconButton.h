// The flat button whose image shows its state: every lamp and every command button of the window.
#pragma once

#include <QPushButton>

// The images are names of resources. The first icon looks the same when it is disabled.
QIcon iconOf(const QString& onImage, const QString& offImage);
QIcon iconOf(const QString& onImage, const QString& offImage, const QString& disabledImage);

class CIconButton : public QPushButton
{
    Q_OBJECT

public:
    // With height 0 the size is left to the style.
    CIconButton(const QIcon& icon, int height, int width, QWidget* parent = nullptr);
    CIconButton(const QString& onImage, const QString& offImage, int height, int width, QWidget* parent = nullptr);
};
