// The message log of the test window. While it exists, showMessage() of Messages.h ends here.
#pragma once

#include <QWidget>

class QPlainTextEdit;

class CMessageBox : public QWidget
{
    Q_OBJECT

public:
    CMessageBox(const QString& name, QWidget* parent); // uses neither, and starts hidden
    ~CMessageBox() override;

    // From any thread.
    void showMessage(int level, const QString& text) { emit signalShowMessage(level, text); }
    void showMessage(int level, const char* latin1) { showMessage(level, QString::fromLatin1(latin1)); }
    void showMessage(int level, const ushort* utf16) { showMessage(level, QString::fromUtf16(utf16)); }

    QPlainTextEdit& pane() const { return *mpPane; }

signals:
    void signalShowMessage(const int aLevel, const QString& aStr);

public slots:
    void slotShowMessage(const int aLevel, const QString& aStr);

private:
    QPlainTextEdit* const mpPane;
};
