// The panel of the production: the drill file, where the product lies, and the buttons start, rewind and load.
#pragma once

#include <QGroupBox>

class CFileDialog;
class CIconButton;
class CProduct;
class QLabel;
class QLineEdit;

class CProgrammGroup : public QGroupBox
{
    Q_OBJECT

public:
    CProgrammGroup(CProduct& engine, const QString& title);

    void showPlacement(); // offsets and angle, as they are configured

public slots:
    void updateButtons(int aClicked, int aEnabled); // sets of CProduct::EButton
    void slotButtonClicked(int aId);
    void slotEditFinished(int aId);
    void setFileName(const QString& aFileName);
    void slotSingleStep(int aState);

private:
    enum EButtonId { eStart, eRewind, eLoad };

    QLayout* createFileBlock();
    QLayout* createButtons();
    void giveCommand(int command, const QString& report);
    void askForFile();
    void loadChosenFile();

    CProduct& mEngine;
    QVector<CIconButton*> mButtons;
    QVector<QLineEdit*> mEdits;
    QLabel* mpFileName = nullptr;
    CFileDialog* mpFileDialog = nullptr; // made when it is first needed: it starts a thread and reads directories
};
