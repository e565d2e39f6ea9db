# Descriptions of the libraries, which are displayed in System Information (see platform/embedded_resource.h).
# Each entry consists of a pattern and a description. A library gets the description from the first entry
# whose pattern matches its name.
set(DESCRIPTIONS
    "^desk$=Window layer"
    "^tavmgr4$=Infobase manager"
    "^tavsrv4$=Server binding"
    "^zrsrv4$=Infobase engine"
    "^zrctrl4$=Infobase controls"
    "^tavflt4$=Filter framework"
    "^htmlio$=HTML filter"
    "^urlfetch$=Import URL extension"
    "^zr(adv|nat)qc$=Query component"
    "^zr(pict|bmp|wmf|hgx)4$=Object handler"
    "^zrgflt4$=Graphics filters"
    "^zrobjui4$=Object painting"
    "^(atl|bqr|fxr|obj|url|zrc)...4$=Texts and dialogs"
    "^(tav|nl)...4$=Language module"
    ".=Brixa module")

function(describe_library name)
  foreach(entry ${DESCRIPTIONS})
    string(REPLACE "=" ";" entry ${entry})
    list(GET entry 0 pattern)
    list(GET entry 1 description)
    if(name MATCHES ${pattern})
      break()
    endif()
  endforeach()
  set(file ${CMAKE_CURRENT_BINARY_DIR}/${name}_description.cpp)
  set(export "extern \"C\" __attribute__((visibility(\"default\"))) const char")
  file(CONFIGURE OUTPUT ${file} CONTENT
       "${export} Module_Description[] = \"${description}\";\n${export} Module_Version[] = \"${PRODUCT_VERSION}\";\n")
  target_sources(${name} PRIVATE ${file})
endfunction()
