// The application object of the programs with windows; Program.h makes it.
#pragma once

#include "controls/commands/Occasion.h"
#include "suite/application/Keys.h"

#include <QApplication>

class TSingleInstance;

class TSuiteApplication : public QApplication
{
    Q_OBJECT
public:
    TSuiteApplication(int& argc, char** argv, const QString& name, const QString& title);
    ~TSuiteApplication() override;

    // Without the program itself. Files are absolute paths, also those given as addresses.
    const QStringList& Arguments() const { return fArguments; }
    void RemoveFirstArgument() { fArguments.removeFirst(); }

    // False: another instance has taken the arguments, and this one must end.
    [[nodiscard]] bool BecomeFirstInstance(const QString& name);
    // While the user is asked whether to close, other starts wait for the answer, and signals don't give it.
    void HoldOtherStarts(bool on);
    // When what lies beneath has returned.
    void EndSoon(int milliseconds = 0);

    static void BringToFront(QWidget& window);

    // The last guard: an exception that nobody caught ends the event it came from with a message.
    bool notify(QObject* receiver, QEvent* event) override;
    bool event(QEvent* event) override;

Q_SIGNALS:
    void ArgumentsArrived(const QStringList& arguments); // of another start
    void SessionEnding(); // or the program was told to end; it may be killed soon
    void SessionOver(); // nothing can stop it any more
    void MustEnd(); // now that nothing waits for an answer

private:
    void EndCleanlyOnSignals();
    void End();
    void ReportSoon(const QString& reason);

    QStringList fArguments;
    TSingleInstance* fInstance = nullptr;
    bool fIsClosing = false;
    THeldKey fHeldKey;
    std::atomic<bool> fReporting = false;
};
