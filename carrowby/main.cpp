#include "carrowby/main/CarrowbyForm.h"

int main(int argc, char* argv[])
{
    return RunProgram<TCarrowbyForm>(argc, argv,
        { .Name = "Carrowby",
            .Title = "Torvane Carrowby",
            .InstanceName = "{A77CAD8E-0654-449A-876D-CBF57F3C6864}+Carrowby",
            .Style = StoredStyle,
            .PortableWithFurtherArguments = true,
            .MultiSwitch = TCarrowbyForm::MultiSwitch });
}
