#include "search/main/SearchFilesForm.h"
#include "search/options/Options.h"

int main(int argc, char* argv[])
{
    return RunProgram<TSearchFilesForm>(argc, argv,
        { .Name = "Search",
            .Title = "Torvane Search",
            .InstanceName = "{5D917335-6FC3-4A47-BEBD-B99EEC06F1CD}+Search",
            .Style = [] { return Options().Style.Value(); } });
}
