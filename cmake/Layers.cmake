# A layer is one library made of everything in its folder; a program is one folder with a main(). Sources are found by
# looking, so that a new file needs no entry in a list. The libraries are static in a release, and shared in the test
# build, where some hundred programs would each hold a copy.

set(CMAKE_AUTOMOC_PATH_PREFIX ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)

# Headers that are compiled once, for all targets that name `name` in suite_precompiled.
function(suite_precompile name)
    cmake_parse_arguments(THIS "" "" "HEADERS;LINKS" ${ARGN})
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/Empty.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/generated/Empty.cpp)
    target_link_libraries(${name} PRIVATE suite_flags ${THIS_LINKS})
    target_precompile_headers(${name} PRIVATE ${THIS_HEADERS})
endfunction()

function(suite_precompiled target name)
    target_precompile_headers(${target} REUSE_FROM ${name})
    set_target_properties(${target} PROPERTIES DEFINE_SYMBOL "")
endfunction()

# Only the system's headers belong here: the compiler cache counts on that.
set(HEADERS_WITHOUT_WINDOWS
    <QByteArray> <QColor> <QDateTime> <QDir> <QFile> <QHash> <QIODevice> <QImage> <QObject> <QPainter> <QPainterPath>
    <QRect> <QString> <QStringList>
    <algorithm> <array> <atomic> <cmath> <cstdint> <cstring> <functional> <map> <memory> <mutex> <optional> <span>
    <stdexcept> <vector>)
set(HEADERS_WITH_WINDOWS ${HEADERS_WITHOUT_WINDOWS} <QtWidgets>)
suite_precompile(without_windows HEADERS ${HEADERS_WITHOUT_WINDOWS} LINKS Qt6::Gui)
suite_precompile(with_windows HEADERS ${HEADERS_WITH_WINDOWS} LINKS Qt6::Widgets)

# Most of a compilation goes into the same headers, so the files of a folder are compiled as one. They share their unnamed
# namespaces then: no two files of a folder may give one name to two things. -DCMAKE_UNITY_BUILD=OFF compiles each alone.
set(CMAKE_UNITY_BUILD ON CACHE BOOL "Compile the files of a folder as one")
function(suite_compile_by_folder target)
    set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
    foreach(source ${ARGN})
        cmake_path(GET source PARENT_PATH path)
        cmake_path(RELATIVE_PATH path BASE_DIRECTORY ${CMAKE_SOURCE_DIR})
        string(MAKE_C_IDENTIFIER ${path} group)
        set_property(SOURCE ${source} PROPERTY UNITY_GROUP ${group})
    endforeach()
endfunction()

# suite_layer(folder [NO_WINDOWS] LINKS ...): everything in the folder but its main.cpp.
function(suite_layer folder)
    cmake_parse_arguments(LAYER "NO_WINDOWS" "" "LINKS" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp ${CMAKE_SOURCE_DIR}/${folder}/*.h)
    list(REMOVE_ITEM sources ${CMAKE_SOURCE_DIR}/${folder}/main.cpp)
    add_library(${folder} ${sources})
    suite_compile_by_folder(${folder} ${sources})
    target_link_libraries(${folder} PUBLIC suite_flags ${LAYER_LINKS})
    if(NOT folder STREQUAL imaging)
        set_target_properties(${folder} PROPERTIES AUTOMOC ON)
    endif()
    if(LAYER_NO_WINDOWS)
        set_property(GLOBAL PROPERTY NO_WINDOWS_IN_${folder} ON)
        suite_precompiled(${folder} without_windows)
    else()
        suite_precompiled(${folder} with_windows)
    endif()
endfunction()

# suite_program(Name folder [NO_WINDOWS] LINKS ...). All but main() is a layer, so that tests can open its windows.
function(suite_program name folder)
    suite_layer(${folder} ${ARGN})
    add_executable(${name} ${CMAKE_SOURCE_DIR}/${folder}/main.cpp)
    target_link_libraries(${name} PRIVATE ${folder})
    set_property(GLOBAL PROPERTY PROGRAM_IN_${folder} ${name})
endfunction()
