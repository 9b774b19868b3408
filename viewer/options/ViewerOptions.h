// The window with all options. What is changed holds at once.
#pragma once

#include "viewer/options/Options.h"

#include <QDialog>

class QAbstractButton;
class QFormLayout;
class QListWidget;
class QSlider;
class QStackedWidget;
class QVBoxLayout;

class TViewerOptions : public QDialog
{
    Q_OBJECT
public:
    explicit TViewerOptions(QWidget* parent);

Q_SIGNALS:
    void Changed();
    void SaveStartFolder(); // the folder shown now
    void ClearCache();
    void RestartRequired(); // and the user agrees

private:
    // Pages
    void MakeGeneralPage();
    void MakeListPage();
    void MakeFontPage();
    void MakeThumbviewPage();
    void MakeCachePage();
    void MakeColorPage();
    void MakePicturePage(const QString& title, const char* icon, const QString& suffix, TPictureOptionItems& items);
    void MakeFullScreenModes();

    // Controls that show an option and change it
    QVBoxLayout* AddPage(const QString& title, const char* icon);
    QVBoxLayout* AddGroup(const QString& title);
    QAbstractButton* AddCheck(QVBoxLayout* group, const char* name, const QString& caption, bool& option);
    QAbstractButton* AddRadio(QVBoxLayout* group, const char* name, const QString& caption, bool& option);
    void AddList(QFormLayout* form, const QString& name, const QString& label, const QStringList& items, int& option);
    void AddHeight(QFormLayout* form, const char* name, const QString& label, int& option);
    void AddSlider(
        QFormLayout* form, const char* name, const QString& label, int lowest, int highest, int unit, int& option);
    void AddColor(QFormLayout* form, const char* name, const QString& label, TColorOption& option);
    QFormLayout* AddForm(QVBoxLayout* group);
    template <typename TButton>
    QAbstractButton* AddButton(QVBoxLayout* group, const char* name, const QString& caption, bool& option);

    void ShowAll(); // what the options are now
    void DefaultSettings1Click();

    QListWidget* fTabs;
    QStackedWidget* fPages;
    QVBoxLayout* fPage = nullptr; // the one being made
    std::vector<std::function<void()>> fShow; // one for each control
    bool fShowing = false;
};
