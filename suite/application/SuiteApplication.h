// What every program with a window begins with.
//
//     TSuiteApplication application(argc, argv, "Viewer", "Torvane Viewer", "{...}+Viewer");
//     if (!application.IsFirstInstance())
//         return 0;
#pragma once

#include <QApplication>

class TSingleInstance;

class TSuiteApplication : public QApplication
{
    Q_OBJECT
public:
    TSuiteApplication(int& argc, char** argv, const QString& name, const QString& title, const QString& instanceName);
    ~TSuiteApplication() override;

    // False: another instance has taken the arguments, and this one must end.
    bool IsFirstInstance() const { return fIsFirst; }
    void ReleaseInstance(); // before the program starts itself anew

    // Without the program itself. Files are absolute paths, also those given as addresses.
    const QStringList& Arguments() const { return fArguments; }

    static void BringToFront(QWidget& window);

Q_SIGNALS:
    void ArgumentsArrived(const QStringList& arguments); // of another start

private:
    void EndCleanlyOnSignals();

    QStringList fArguments;
    TSingleInstance* fInstance;
    bool fIsFirst;
};
