#include "editor/files/HandOver.h"
#include "editor/files/Saving.h"
#include "editor/main/MainForm.h"
#include "editor/options/Options.h"

int main(int argc, char* argv[])
{
    return RunProgram<TMainForm>(argc, argv,
        { .Name = "Editor",
            .Title = "Torvane Editor",
            .InstanceName = "{D78C9E90-A05F-4D35-905A-FD615AA6B4D8}+Editor",
            .Style = [] { return Options().Style.Value(); },
            .Prepare =
                [](const QStringList& arguments) {
                    SetPictureDefaults();
                    DecodeFirstFile(arguments);
                } });
}
