#include "associate/Associate.h"

#include <QCoreApplication>

#include <cstdio>

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv);
    try {
        Associate(QCoreApplication::arguments().mid(1));
        return EXIT_SUCCESS;
    } catch (const std::exception& failure) {
        std::puts("Oops, Failed to set registry data");
        std::fprintf(stderr, "%s\n", failure.what());
        return EXIT_FAILURE;
    }
}
