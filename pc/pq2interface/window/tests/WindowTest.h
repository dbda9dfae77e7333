// The library in a host's application without a screen, and a person's hands and eyes at its window.
#pragma once

#include "CIconButton.h"
#include "CMainWindow.h"
#include "CMessageBox.h"
#include "CNumberDisplay.h"
#include "LibraryTest.h"
#include "TestApplication.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QTest>
#include <qwt_plot.h>
#include <qwt_plot_curve.h>
#include <qwt_slider.h>

class Window : public Installation
{
protected:
    enum EDriveLamp { eFault, ePower, eInPosition, eCommand, eLampsOfDrive };

    ~Window() override { PQ2_releaseLibrary(); }

    // With the elements of the configuration file.
    void open(const QByteArray& elements)
    {
        writeFile(configurationFile(), "<C>" + elements + "</C>");
        initialize({ "-gui" });
        for (QWidget* const widget : QApplication::topLevelWidgets())
            window = widget->objectName() == "MainWindow" ? static_cast<CMainWindow*>(widget) : window;
        window->resize(2400, 1000);
        ASSERT_TRUE(QTest::qWaitForWindowActive(window, 60'000));
    }

    // --- Eyes ---

    template<class Widget>
    QList<Widget*> all(const char* group) const
    {
        return window->findChild<QWidget*>(group)->findChildren<Widget*>();
    }
    QString display(const char* group, int number) const { return all<CNumberDisplay>(group).at(number)->text(); }
    bool isLit(const char* group, int number) const { return all<CIconButton>(group).at(number)->isChecked(); }

    QAbstractButton* button(const QString& toolTip) const
    {
        for (QAbstractButton* const candidate : window->findChildren<QAbstractButton*>()) {
            if (candidate->toolTip() == toolTip)
                return candidate;
        }
        throw std::runtime_error("no button " + toolTip.toStdString());
    }

    QwtPlot& plot() const { return *window->findChild<QwtPlot*>(); }
    const QwtPlotCurve& curve(const QString& title) const
    {
        for (const QwtPlotItem* const item : plot().itemList()) {
            if (item->title().text() == title)
                return *static_cast<const QwtPlotCurve*>(item);
        }
        throw std::runtime_error("no curve " + title.toStdString());
    }

    std::string log() const { return window->findChild<CMessageBox*>()->pane().toPlainText().toStdString(); }
    static SConfiguration configuration() { return pq2Data().configuration.get(); }

    // --- Hands ---

    static void click(QWidget* widget)
    {
        ASSERT_TRUE(widget->isVisible() && widget->isEnabled()) << widget->toolTip();
        QTest::mouseClick(widget, Qt::LeftButton);
    }

    static void type(QLineEdit* edit, const QString& text)
    {
        edit->clear();
        QTest::keyClicks(edit, text);
    }

    // A slider that is grabbed at one value and let go at another.
    static void drag(
        QwtSlider* slider, int percent, const std::function<void()>& whileHeld = [] {})
    {
        const auto place = [&](double value) { return QPoint(slider->width() - 10, slider->transform(value)); };
        QTest::mousePress(slider, Qt::LeftButton, {}, place(slider->value()));
        QMouseEvent move(QEvent::MouseMove, place(percent), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(slider, &move);
        whileHeld();
        QTest::mouseRelease(slider, Qt::LeftButton, {}, place(percent));
    }

    // Answers the dialog that the entry of the menu opens.
    QWidget* choose(const QString& entry) const
    {
        for (QAction* const action : window->menuBar()->findChildren<QAction*>()) {
            if (action->text() == entry)
                action->trigger();
        }
        return QApplication::activeModalWidget();
    }

    static void answer(QWidget* dialog, QDialogButtonBox::StandardButton answer)
    {
        click(dialog->findChild<QDialogButtonBox*>()->button(answer));
    }

    QWidget* offerDrillFile(const QByteArray& content)
    {
        writeFile(path("data/jobs/board.gbx"), content);
        click(button("load programm"));
        QWidget* const dialog = QApplication::activeModalWidget();
        dialog->findChild<QLineEdit*>("fileNameEdit")->setText("jobs/board.gbx");
        return dialog;
    }

    CMainWindow* window = nullptr;

private:
    int mArgc = 3;
    char mArguments[3][10] = { "host", "-platform", "offscreen" };
    char* mArgv[4] = { mArguments[0], mArguments[1], mArguments[2], nullptr };
    const QApplication mApplication { mArgc, mArgv };
};

constexpr char cStandardMachine[] = "<CncType>0</CncType>";
constexpr char cLaserSystem[] = "<CncType>1</CncType><NoOfHeads>2</NoOfHeads><Visibility>-1</Visibility>";

// At (10, 10), (20, 40) and (70, 30): two stripes.
constexpr char cThreeHoles[] = "%FSLAX33Y33*%%ADD10C,0.3*%G54D10*X10000Y10000D03*X20000Y40000D03*X70000Y30000D03*M02*";
