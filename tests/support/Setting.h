// Changes a global setting for the length of a test.
#pragma once

#include <QScopedValueRollback>

template <typename T> [[nodiscard]] QScopedValueRollback<T> WithSetting(T& setting, std::type_identity_t<T> value)
{
    return QScopedValueRollback<T>(setting, value);
}
