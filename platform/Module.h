// Heavy libraries live in modules, which a program maps when it first needs them.
//
// The folder that uses a module declares its interface: an abstract class with the constants `ModuleName` (the folder
// under modules/) and `ModulePurpose` ("Reading video"). The module fulfils it and names its class in SUITE_MODULE.
// A module may use Qt and what is inline in our headers, but no symbol of our libraries: a release links them
// statically. It is never unloaded.
#pragma once

#include <QString>

template <class TInterface> struct TModule
{
    TInterface* Instance = nullptr;
    QString Problem; // without an instance: a sentence for the user

    explicit operator bool() const { return Instance != nullptr; }
    TInterface* operator->() const { return Instance; }
};

// Whether the module lies beside the program. Loads nothing.
bool IsModuleInstalled(const char* name);
TModule<void> OpenModule(const char* name, const char* purpose);

// From any thread; only the first call does work.
template <class TInterface> const TModule<TInterface>& LoadModule()
{
    static const TModule<TInterface> module = [] {
        const TModule<void> opened = OpenModule(TInterface::ModuleName, TInterface::ModulePurpose);
        return TModule<TInterface> { static_cast<TInterface*>(opened.Instance), opened.Problem };
    }();
    return module;
}

// Once in each module, outside any namespace.
#define SUITE_MODULE(TInterface, TImplementation)                                                                      \
    extern "C" Q_DECL_EXPORT void* SuiteModuleInstance()                                                               \
    {                                                                                                                  \
        static TInterface* const instance = new TImplementation;                                                       \
        return instance;                                                                                               \
    }
