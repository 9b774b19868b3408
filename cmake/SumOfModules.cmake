# cmake -DROOT=folder -DOUTPUT=file.cpp -P SumOfModules.cmake: a sum over all headers of ours that the modules stand on,
# as a constant. OUTPUT.d lists what it depends on.
cmake_minimum_required(VERSION 3.25)
file(GLOB_RECURSE left ${ROOT}/modules/*.cpp ${ROOT}/modules/*.h)
set(files "")
while(left)
    list(POP_FRONT left file)
    if(file IN_LIST files OR NOT EXISTS ${file})
        continue()
    endif()
    list(APPEND files ${file})
    file(STRINGS ${file} lines REGEX "^#include \"")
    foreach(line ${lines})
        string(REGEX REPLACE "^#include \"([^\"]+)\".*" "${ROOT}/\\1" header "${line}")
        list(APPEND left ${header})
    endforeach()
endwhile()
list(SORT files)

set(sums "")
foreach(file ${files})
    if(file MATCHES "\\.h$")
        file(SHA256 ${file} sum)
        string(APPEND sums ${sum})
    endif()
endforeach()
string(SHA256 sum "${sums}")
file(CONFIGURE OUTPUT ${OUTPUT} CONTENT "// Made by the build
extern \"C\" const char SuiteModuleInterfaces[];
const char SuiteModuleInterfaces[] = \"${sum}\";
")
list(JOIN files " " files)
file(WRITE ${OUTPUT}.d "${OUTPUT}: ${files}\n")
