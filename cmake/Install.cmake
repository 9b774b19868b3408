# cmake --install: the programs and all they need in one folder, which may be moved; their desktop files and icons where
# a desktop looks for them.

set(SUITE_FOLDER lib/torvane CACHE STRING "The programs' folder below the installation prefix")

install(TARGETS Viewer Editor Carrowby PanoptraViewer Search Kestrane Associate DESTINATION ${SUITE_FOLDER})
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/modules DESTINATION ${SUITE_FOLDER} USE_SOURCE_PERMISSIONS)
install(DIRECTORY data/ DESTINATION ${SUITE_FOLDER})

# Whoever installs may be another user than the one who builds, so nothing of it stays in the build folder but CMake's own
# list, which isn't written over a file of root.
install(CODE "file(REMOVE [[${CMAKE_BINARY_DIR}/install_manifest.txt]])")

# The path in "Exec" is only known when the prefix is. A second entry of a program is named after its first.
function(suite_desktop_file name title comment categories arguments further)
    string(TOLOWER torvane-${name} id)
    set(file ${id} ${ARGN})
    list(GET file -1 file)
    install(FILES data/Icons/${name}.svg DESTINATION share/icons/hicolor/scalable/apps RENAME ${id}.svg)
    install(CODE "
        cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_PREFIX NORMALIZE OUTPUT_VARIABLE prefix)
        set(program \"\${prefix}/${SUITE_FOLDER}/${name}\")
        if(program MATCHES [=[[^a-zA-Z0-9_/.+-]]=]) # xdg-open doesn't find a quoted program
            set(program \"\\\"\${program}\\\"\")
        endif()
        set(entry \"\${prefix}/share/applications/${file}.desktop\")
        message(STATUS \"Installing: \$ENV{DESTDIR}\${entry}\")
        file(WRITE \"\$ENV{DESTDIR}\${entry}\" \"[Desktop Entry]
Type=Application
Name=Torvane ${title}
Comment=${comment}
Icon=${id}
Exec=\${program}${arguments}
Categories=Graphics;${categories}
StartupWMClass=${name}
${further}\")
        file(CHMOD \"\$ENV{DESTDIR}\${entry}\" PERMISSIONS OWNER_READ OWNER_WRITE GROUP_READ WORLD_READ)
        list(APPEND CMAKE_INSTALL_MANIFEST_FILES \"\${entry}\")")
endfunction()

set(types "MimeType=image/jpeg;image/png;image/gif;image/tiff;image/bmp;image/webp;image/heif;image/avif;\n")
suite_desktop_file(Viewer "Viewer" "Browse folders and look at images" "Viewer;" " %f" "${types}")
set(editor Editor "Editor" "Edit and convert images" "2DGraphics\;RasterGraphics\;" " %F")
suite_desktop_file(${editor} "")
suite_desktop_file(Carrowby "Carrowby" "Show images as a slide show" "Viewer;" "" "")
suite_desktop_file(PanoptraViewer "Panoptra Viewer" "Show an image on several monitors" "Viewer;" " %F" "")
suite_desktop_file(Search "Search" "Find images by name, date, size and metadata" "Photography;" "" "")
suite_desktop_file(Kestrane "Kestrane" "Keep profiles of the suite's settings" "Photography;" "" "")

# Where nobody has chosen a program for photos, desktops take the first entry in the alphabet that names them. That is
# Viewer's: Editor is offered for them by one that comes later, and that no menu shows.
suite_desktop_file(${editor} "NoDisplay=true\n${types}" torvane-with-editor)

# Desktops look up who opens a file, and icons, in lists of their own. A package has these renewed where it is installed.
install(CODE "
    if(NOT DEFINED ENV{DESTDIR})
        file(TOUCH \"\${prefix}/share/icons/hicolor\") # a cache that is older isn't used
        find_program(update_desktop update-desktop-database)
        if(update_desktop)
            execute_process(COMMAND \${update_desktop} -q \"\${prefix}/share/applications\")
        endif()
    endif()")
