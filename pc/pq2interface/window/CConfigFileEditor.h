// Shows the configuration file as plain text, and writes it back.
#pragma once

#include <QDialog>

class QPlainTextEdit;

class CConfigFileEditor : public QDialog
{
    Q_OBJECT

public:
    explicit CConfigFileEditor(QWidget* parent);

public slots:
    // Saves the values that the library works with, and shows the file. Doesn't wait for the user; always 1.
    int exec() override;

private slots:
    void accept() override; // stays open when the file can't be written

private:
    QPlainTextEdit* const mpEditor;
};
