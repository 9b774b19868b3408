// The application object of the programs with windows; Program.h makes it.
#pragma once

#include <QApplication>

class TSingleInstance;

class TSuiteApplication : public QApplication
{
    Q_OBJECT
public:
    // Without an instance name, any number may run.
    TSuiteApplication(int& argc, char** argv, const QString& name, const QString& title, const QString& instanceName);
    ~TSuiteApplication() override;

    // False: another instance has taken the arguments, and this one must end.
    bool IsFirstInstance() const { return fIsFirst; }

    // Without the program itself. Files are absolute paths, also those given as addresses.
    const QStringList& Arguments() const { return fArguments; }

    static void BringToFront(QWidget& window);

    // The last guard: an exception that nobody caught ends the event it came from with a message.
    bool notify(QObject* receiver, QEvent* event) override;

Q_SIGNALS:
    void ArgumentsArrived(const QStringList& arguments); // of another start
    void SessionEnding(); // or the program was told to end; it may be killed soon

private:
    void EndCleanlyOnSignals();
    void ReportSoon(const QString& reason);

    QStringList fArguments;
    TSingleInstance* fInstance;
    bool fIsFirst;
    std::atomic<bool> fReporting = false;
};
