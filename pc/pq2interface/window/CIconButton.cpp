// Icons from the drawings among the resources.
#include "CIconButton.h"

#include <QGuiApplication>
#include <QImageReader>
#include <QtMath>

namespace {

// As fine as the screen is.
QPixmap pixmapOf(const QString& image)
{
    QImageReader reader(image);
    reader.setScaledSize(reader.size() * qCeil(qGuiApp->devicePixelRatio()));
    return QPixmap::fromImage(reader.read());
}

QIcon combine(const QPixmap& on, const QPixmap& off, const QPixmap& disabledOn, const QPixmap& disabledOff)
{
    QIcon icon;
    for (const QIcon::Mode mode : { QIcon::Normal, QIcon::Active, QIcon::Selected }) {
        icon.addPixmap(on, mode, QIcon::On);
        icon.addPixmap(off, mode, QIcon::Off);
    }
    icon.addPixmap(disabledOn, QIcon::Disabled, QIcon::On);
    icon.addPixmap(disabledOff, QIcon::Disabled, QIcon::Off);
    return icon;
}

} // namespace

QIcon iconOf(const QString& onImage, const QString& offImage)
{
    const QPixmap on = pixmapOf(onImage);
    const QPixmap off = pixmapOf(offImage);
    return combine(on, off, on, off);
}

QIcon iconOf(const QString& onImage, const QString& offImage, const QString& disabledImage)
{
    const QPixmap disabled = pixmapOf(disabledImage);
    return combine(pixmapOf(onImage), pixmapOf(offImage), disabled, disabled);
}

CIconButton::CIconButton(const QIcon& icon, int height, int width, QWidget* parent) : QPushButton(icon, {}, parent)
{
    setContentsMargins(0, 0, 0, 0);
    setCheckable(true);
    setFlat(true);
    if (height != 0) {
        setIconSize({ width, height });
        setFixedSize(width, height);
    }
}

CIconButton::CIconButton(const QString& onImage, const QString& offImage, int height, int width, QWidget* parent)
    : CIconButton(iconOf(onImage, offImage), height, width, parent)
{
}
