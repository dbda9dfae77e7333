#include "CSubDeviceElement.h"

using namespace Nz7eDeviceCore;

CSubDeviceElement::CSubDeviceElement(const CSubDeviceVX2Element& element)
    : mHeld(std::make_unique<CSubDeviceVX2Element>(element))
{
}

CSubDeviceElement::CSubDeviceElement(const CSubDeviceVX3Element& element)
    : mHeld(std::make_unique<CSubDeviceVX3Element>(element))
{
}

CSubDeviceElement::CSubDeviceElement(const CSubDeviceElement& other)
{
    *this = other;
}

CSubDeviceElement::~CSubDeviceElement() = default;

CSubDeviceElement& CSubDeviceElement::operator=(const CSubDeviceVX2Element& element)
{
    mHeld = std::make_unique<CSubDeviceVX2Element>(element);
    return *this;
}

CSubDeviceElement& CSubDeviceElement::operator=(const CSubDeviceVX3Element& element)
{
    mHeld = std::make_unique<CSubDeviceVX3Element>(element);
    return *this;
}

CSubDeviceElement& CSubDeviceElement::operator=(const CSubDeviceElement& other)
{
    switch (other.type()) {
    case eElementVX2SubDevice:
        return *this = other.toVX2();
    case eElementVX3SubDevice:
        return *this = other.toVX3();
    default:
        return *this;
    }
}

bool CSubDeviceElement::operator==(const CSubDeviceElement& other) const
{
    if (!mHeld || !other.mHeld)
        return false;
    return other.isVX2() ? toVX2() == other.toVX2() : toVX3() == other.toVX3();
}

EElementType CSubDeviceElement::type() const
{
    return mHeld ? mHeld->type() : eElementUnknown;
}

void CSubDeviceElement::clear()
{
    if (mHeld)
        mHeld->clear();
}

void CSubDeviceElement::setDeviceSerial(u32 serial)
{
    if (mHeld)
        mHeld->setDeviceSerial(serial);
}

void CSubDeviceElement::setDeviceName(const QString& name)
{
    if (mHeld)
        mHeld->setDeviceName(name);
}

void CSubDeviceElement::setDeviceNameAndAdaptPaths(const QString& name)
{
    if (mHeld)
        mHeld->setDeviceNameAndAdaptPaths(name);
}

void CSubDeviceElement::adaptProjectPaths(const QString& newDeviceName)
{
    if (mHeld)
        mHeld->adaptProjectPaths(newDeviceName);
}

void CSubDeviceElement::setName(const QString& name)
{
    if (mHeld)
        mHeld->setName(name);
}

void CSubDeviceElement::setComment(const QString& comment)
{
    if (mHeld)
        mHeld->setComment(comment);
}

void CSubDeviceElement::setConfigurationName(const QString& name)
{
    if (mHeld)
        mHeld->setConfigurationName(name);
}

void CSubDeviceElement::setConfigurationNameAndAdaptPaths(const QString& name)
{
    if (mHeld)
        mHeld->setConfigurationNameAndAdaptPaths(name);
}

void CSubDeviceElement::setHardwareId(const CDeviceHardwareId& id)
{
    if (mHeld)
        mHeld->setHardwareId(id);
}

void CSubDeviceElement::setHardwareId(const QString& id)
{
    if (mHeld)
        mHeld->setHardwareId(id);
}

void CSubDeviceElement::setDriveId(u8 id)
{
    if (mHeld)
        mHeld->setDriveId(id);
}

void CSubDeviceElement::setBusId(u32 id)
{
    if (mHeld)
        mHeld->setBusId(id);
}

void CSubDeviceElement::setParameterFileName(const QString& path)
{
    if (mHeld)
        mHeld->setParameterFileName(path);
}

void CSubDeviceElement::setParameterFile(const CFileElement& file)
{
    if (mHeld)
        mHeld->setParameterFile(file);
}

// A drive follows its type number; an empty holder leaves nothing in the stream.
QDataStream& operator<<(QDataStream& stream, const CSubDeviceElement& holder)
{
    if (holder.isVX2())
        stream << holder.type() << holder.toVX2();
    else if (holder.isVX3())
        stream << holder.type() << holder.toVX3();
    return stream;
}

QDataStream& operator>>(QDataStream& stream, CSubDeviceElement& holder)
{
    EElementType type = eElementUnknown;
    stream >> type;
    if (type == eElementVX2SubDevice) {
        CSubDeviceVX2Element element;
        stream >> element;
        holder = element;
    } else if (type == eElementVX3SubDevice) {
        CSubDeviceVX3Element element;
        stream >> element;
        holder = element;
    } else {
        stream.setStatus(QDataStream::ReadCorruptData); // nobody knows where the next value begins
    }
    return stream;
}
