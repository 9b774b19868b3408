#include "suite/application/PortableMode.h"
#include "suite/application/Styles.h"
#include "suite/application/SuiteApplication.h"
#include "viewer/main/MainForm.h"
#include "viewer/main/StartPicture.h"
#include "viewer/options/Options.h"

#include <QMessageBox>

int main(int argc, char* argv[])
{
    TSuiteApplication application(
        argc, argv, "Viewer", "Torvane Viewer", "{04E5B907-BF7A-4B38-AD79-2AA6F7412FBA}+Viewer");
    if (!application.IsFirstInstance())
        return 0;
    TPortableSettings portable;
    if (application.Arguments() == QStringList(PortableSwitch))
        portable.CopyPortableSettingsIn();

    int result = 0;
    {
        SetStyle(Options().Style);
        TSuiteApplication::setWindowIcon(QIcon::fromTheme("image-x-generic"));
        TSuiteApplication::setQuitOnLastWindowClosed(false); // the main window may be hidden behind the full view
        DecodeStartPicture(application.Arguments());
        TMainForm1 form;
        QObject::connect(&application, &TSuiteApplication::ArgumentsArrived, &form, &TMainForm1::OpenAgain);
        form.Start(application.Arguments());
        result = TSuiteApplication::exec();
    }
    if (portable.IsPortableMode() && !portable.CopyPortableSettingsOut())
        QMessageBox::warning(nullptr, {}, "Sorry, failed to copy settings");
    return result;
}
