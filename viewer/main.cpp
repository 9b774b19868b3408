#include "viewer/main/MainForm.h"
#include "viewer/main/StartPicture.h"
#include "viewer/options/Options.h"

int main(int argc, char* argv[])
{
    return RunProgram<TMainForm1>(argc, argv,
        { .Name = "Viewer",
            .Title = "Torvane Viewer",
            .InstanceName = "{04E5B907-BF7A-4B38-AD79-2AA6F7412FBA}+Viewer",
            .Style = [] { return Options().Style.Value(); },
            .Prepare = DecodeStartPicture });
}
