#include "panoptra/main/PanoptraMain.h"
#include "panoptra/options/Options.h"

int main(int argc, char* argv[])
{
    return RunProgram<TPanoptraMain>(argc, argv,
        { .Name = "PanoptraViewer",
            .Title = "Torvane Panoptra Viewer",
            .InstanceName = "{009B63A0-918F-4CD1-B640-9A2FC7B17DB6}+PanoptraViewer",
            .Style = [] { return Options().Style.Value(); },
            .PortableWithFurtherArguments = true });
}
