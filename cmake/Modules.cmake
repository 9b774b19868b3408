# Modules, which programs load at first use (platform/Module.h). Each folder under modules/ is one, with a
# CMakeLists.txt that finds its libraries and calls suite_module.

# What a module is built for, by which a program knows those of another version.
set(interfaces ${CMAKE_BINARY_DIR}/generated/ModuleInterfaces.cpp)
add_custom_command(OUTPUT ${interfaces} DEPFILE ${interfaces}.d VERBATIM
    COMMAND ${CMAKE_COMMAND} -DROOT=${CMAKE_SOURCE_DIR} -DOUTPUT=${interfaces}
        -P ${CMAKE_SOURCE_DIR}/cmake/SumOfModules.cmake
    DEPENDS ${CMAKE_SOURCE_DIR}/cmake/SumOfModules.cmake)
add_library(module_interfaces OBJECT ${interfaces})
set_target_properties(module_interfaces PROPERTIES POSITION_INDEPENDENT_CODE ON UNITY_BUILD OFF)
target_sources(platform PRIVATE $<TARGET_OBJECTS:module_interfaces>)

# suite_module(FOR layer LINKS ...): bin/modules/FOLDER.so, built whenever the layer that loads it is.
function(suite_module)
    cmake_parse_arguments(MODULE "" "FOR" "LINKS" ${ARGN})
    cmake_path(GET CMAKE_CURRENT_SOURCE_DIR FILENAME name)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_library(module_${name} MODULE ${sources} $<TARGET_OBJECTS:module_interfaces>)
    target_link_libraries(module_${name} PRIVATE suite_flags Qt6::Core ${MODULE_LINKS})
    set_target_properties(module_${name} PROPERTIES
        PREFIX "" OUTPUT_NAME ${name} LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/modules
        CXX_VISIBILITY_PRESET hidden)
    if(NOT SUITE_SANITIZE) # the sanitizers' own symbols come from the program
        target_link_options(module_${name} PRIVATE LINKER:--no-undefined)
    endif()
    add_dependencies(${MODULE_FOR} module_${name})
endfunction()

# suite_serving_process(name folder LINKS ...): bin/modules/name, which a module of the same CMakeLists.txt starts
# (modules/process/ServingProcess.h).
function(suite_serving_process name folder)
    cmake_parse_arguments(PROCESS "" "" "LINKS" ${ARGN})
    cmake_path(GET CMAKE_CURRENT_SOURCE_DIR FILENAME module)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE suite_flags Threads::Threads ${PROCESS_LINKS})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/modules)
    add_dependencies(module_${module} ${name})
endfunction()

file(GLOB modules CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/modules/*/CMakeLists.txt)
foreach(module ${modules})
    cmake_path(GET module PARENT_PATH folder)
    add_subdirectory(${folder})
endforeach()
