# What Qt doesn't tell a Wayland desktop: wayland-scanner makes functions of the description of a protocol.

pkg_check_modules(WAYLAND REQUIRED IMPORTED_TARGET wayland-client)
pkg_get_variable(WAYLAND_PROTOCOLS wayland-protocols pkgdatadir)
set(functions "")
foreach(part client-header private-code)
    execute_process(COMMAND wayland-scanner ${part} COMMAND_ERROR_IS_FATAL ANY OUTPUT_VARIABLE code
        INPUT_FILE ${WAYLAND_PROTOCOLS}/staging/xdg-activation/xdg-activation-v1.xml)
    string(APPEND functions "${code}")
endforeach()
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/wayland/xdg-activation.h CONTENT "${functions}" @ONLY)

set(QT_NO_PRIVATE_MODULE_WARNING ON)
find_package(Qt6GuiPrivate QUIET) # a package of its own since Qt 6.10
target_include_directories(suite SYSTEM PRIVATE ${CMAKE_BINARY_DIR}/generated/wayland)
target_link_libraries(suite PRIVATE Qt6::GuiPrivate PkgConfig::WAYLAND)
