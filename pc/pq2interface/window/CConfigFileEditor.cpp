// From the library's values to the file and the editor, and back.
#include "CConfigFileEditor.h"

#include "CPQ2_Data.h"
#include "Files.h"

#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QVBoxLayout>

CConfigFileEditor::CConfigFileEditor(QWidget* parent) : QDialog(parent), mpEditor(new QPlainTextEdit)
{
    setModal(true);
    setFocusPolicy(Qt::StrongFocus);
    resize(820, 600);
    mpEditor->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));

    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &CConfigFileEditor::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &CConfigFileEditor::reject);

    auto* const layout = new QVBoxLayout(this);
    layout->addWidget(mpEditor);
    layout->addWidget(buttons);
}

int CConfigFileEditor::exec()
{
    const QString path = pq2Data().configurationFileName();
    pq2Data().writeConfiguration(path);
    QFile file(path);
    if (file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        mpEditor->setPlainText(QString::fromUtf8(file.readAll()));
        mpEditor->setFocus();
        setWindowTitle(path);
        show();
        activateWindow();
    }
    return 1;
}

void CConfigFileEditor::accept()
{
    const QString path = pq2Data().configurationFileName();
    if (!saveFile(path, mpEditor->toPlainText().toUtf8()))
        return;
    pq2Data().readConfiguration(path);
    QDialog::accept();
}
