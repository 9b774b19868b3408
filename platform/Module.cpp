#include "platform/Module.h"

#include <QFile>
#include <QFileInfo>

#include <cstring>
#include <dlfcn.h>

extern "C" const char SuiteModuleInterfaces[]; // made by the build: a sum over all that modules and programs share

namespace {

// The application object knows the program's folder too, but the image library also runs without one.
QString ModulePath(const char* name)
{
    static const QString folder = QFileInfo(QFile::symLinkTarget("/proc/self/exe")).absolutePath();
    return QString("%1/modules/%2.so").arg(folder, name);
}

} // namespace

bool IsModuleInstalled(const char* name)
{
    return QFile::exists(ModulePath(name));
}

TModule<void> OpenModule(const char* name, const char* purpose)
{
    if (!IsModuleInstalled(name))
        return { nullptr, QString("%1 needs the module \"%2\", which isn't installed.").arg(purpose, name) };
    void* library = dlopen(QFile::encodeName(ModulePath(name)).constData(), RTLD_LAZY | RTLD_LOCAL);
    void* entry = library ? dlsym(library, "SuiteModuleInstance") : nullptr;
    if (!entry)
        return { nullptr,
            QString("%1 needs the module \"%2\", which can't be loaded: %3.")
                .arg(purpose, name, QFile::decodeName(dlerror())) };
    const void* interfaces = dlsym(library, "SuiteModuleInterfaces");
    if (!interfaces || strcmp(static_cast<const char*>(interfaces), SuiteModuleInterfaces) != 0)
        return {
            nullptr,
            QString("%1 has to wait until this program is started again: it was updated in the meantime.").arg(purpose)
        };
    return { reinterpret_cast<void* (*)()>(entry)(), {} };
}
