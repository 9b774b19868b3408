# Codecs join the format registry by a file: XxxFormats.cpp beside a codec defines IERegisterXxxFormats, and what is
# written here calls all of them.

file(GLOB files CONFIGURE_DEPENDS
    ${CMAKE_SOURCE_DIR}/imaging/codecs/*/*Formats.cpp ${CMAKE_SOURCE_DIR}/imaging/documents/*/*Formats.cpp)
set(declarations "")
set(calls "")
foreach(file ${files})
    cmake_path(GET file STEM name)
    string(APPEND declarations "void IERegister${name}(TIEFileFormats&);\n")
    string(APPEND calls "    IERegister${name}(formats);\n")
endforeach()

set(source ${CMAKE_BINARY_DIR}/generated/RegisterCodecs.cpp)
file(CONFIGURE OUTPUT ${source} CONTENT "#include \"imaging/io/registry/FileFormats.h\"

${declarations}
void IERegisterCodecs([[maybe_unused]] TIEFileFormats& formats)
{
${calls}}
")
target_sources(imaging PRIVATE ${source})
