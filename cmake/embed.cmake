# Files that the program carries inside itself.

# quorvane_find_fonts(VARIABLE NAMES...)
# Collects the installed font files of these names.
function(quorvane_find_fonts variable)
    set(found "")
    foreach(name ${ARGN})
        set(path "")
        foreach(prefix ${CMAKE_SYSTEM_PREFIX_PATH})
            if(NOT path)
                file(GLOB_RECURSE path ${prefix}/share/fonts/${name})
            endif()
        endforeach()
        if(NOT path)
            message(FATAL_ERROR "The font ${name} isn't installed: packages.txt lists the packages to install.")
        endif()
        list(GET path 0 path)
        list(APPEND found ${path})
    endforeach()
    set(${variable} ${found} PARENT_SCOPE)
endfunction()

# quorvane_embed(TARGET FILES...)
# Puts the files into the target. embedded_file("play.svg") finds them: see ui/paint/embedded_file.h.
function(quorvane_embed target)
    set(bytes "")
    set(declarations "")
    set(entries "")
    set(number 0)
    foreach(file ${ARGN})
        get_filename_component(name ${file} NAME)
        string(APPEND bytes "    .balign 16\nembedded_${number}: .incbin \"${file}\"\nembedded_${number}_end:\n")
        string(APPEND declarations
            "extern const uint8_t file_${number}[] __asm__(\"embedded_${number}\") __attribute__((visibility(\"hidden\")));\n"
            "extern const uint8_t end_${number}[] __asm__(\"embedded_${number}_end\") __attribute__((visibility(\"hidden\")));\n")
        string(APPEND entries "    {\"${name}\", file_${number}, end_${number}},\n")
        math(EXPR number "${number} + 1")
    endforeach()

    set(source ${CMAKE_CURRENT_BINARY_DIR}/${target}_files.cpp)
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT [=[
#include "ui/paint/embedded_file.h"

__asm__(R"(
    .pushsection .rodata
@bytes@    .popsection
)");

@declarations@
const EmbeddedFile embedded_files[] = {
@entries@};
const size_t embedded_file_count = @number@;
]=])
    set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS "${ARGN}")
    target_sources(${target} PRIVATE ${source})
endfunction()
