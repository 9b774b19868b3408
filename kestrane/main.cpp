#include "kestrane/main/KestraneForm.h"
#include "kestrane/options/Options.h"

int main(int argc, char* argv[])
{
    return RunProgram<TKestraneForm>(argc, argv,
        { .Name = "Kestrane",
            .Title = "Torvane Kestrane",
            .InstanceName = "{D8FBBE8A-ABA4-4596-9465-F24C5E07DA37}+Kestrane",
            .Style = [] { return Options().Style.Value(); } });
}
