// One scanner head: where its mirrors point, and how far the production has come.
#pragma once

#include <QGroupBox>

class CIconButton;
class CNumberDisplay;

class CMirrorGroup : public QGroupBox
{
    Q_OBJECT

public:
    CMirrorGroup(int head, const QString& title);

public slots:
    void updateValues(); // also notes the mirror position in the head's record

private:
    const int mHead;
    CNumberDisplay* const mpX;
    CNumberDisplay* const mpY;
    CNumberDisplay* const mpHoles;
    CNumberDisplay* const mpTool;
    CNumberDisplay* const mpStripe;
    CIconButton* const mpError;
};
