// The functions that a tool library exports as extern "C". In the comments below, "*" stands for the tool's
// postfix: an import filter with the postfix "Lines" exports FromFltInit_Lines and FromFltIsMyFile_Lines. For
// a complete filter, see examples/recipes.cpp. Filters in this source tree use the macros in
// entry_point_macros.h instead.
//
// To add a filter to an installed suite, build it into the folder that contains tavflt4.so. The name of its
// file must be in lowercase:
//
//   g++ -std=c++20 -shared -fPIC -I/usr/local/include/brixa recipes.cpp -Wl,-z,defs
//       -o /usr/local/lib/brixa/recipes.so
//
// Programs expect texts in Windows-1252. If your source files are in UTF-8 and contain umlauts or accents,
// also use the option -fexec-charset=windows-1252.
//
// With `-z defs`, the linker reports functions that no library exports. Without this option, a filter that
// calls such a function can be built but not loaded. It is then missing from the lists of filters, and no
// message appears. To find out why a filter can't be loaded, set the environment variable BRIXA_TRACE:
// programs then print the reason.
#pragma once

#include "filters/kit/session.h"

// FromFltInit_*: creates an import filter.
using FLTFROMINITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                    tagFLTFROMINFO*);
// ToFltInit_*: creates an export filter.
using FLTTOINITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                  tagFLTTOINFO*);
// ChainFltInit_*: creates a chain filter, which sends its codes to `next`.
using FLTCHAININITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                     TFCODEPROC next, void* nextContext, tagFLTCHAININFO*);
// FromFltIsMyFile_* and TransformIsMyFile_*: report whether the tool can read this file.
using FLTISMYFILEPROC = ISMYFILE (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* file);
// FromFltFileInfo_*: gets the size, date and type of a file.
using FLTFILEINFOPROC = int32_t (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* file, tagTAVFLT_FILE_INFO*);
// Transform_*: converts the file `input` to the file `output`.
using FLTTRANSFORMPROC = int32_t (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* name, const char* input,
                                     const char* output);
// Step_*: runs a build step.
using FLTSTEPPROC = int32_t (*)(tagTOOLSESSION*, const char* name, tagFLTOPTREAD*, STEPBUILDTYPE,
                                const tagFLTFILELIST* input, const tagFLTFILELIST* output);

// BrixaTools_RegisterA (without a postfix): registers the library's tools. Programs call this function for
// each new library in the folder that contains tavflt4.so. The function must call `enter` with FLT_VERSION, a
// table of the tools, and the other arguments that it has received.
using FLTREGISTERTOOLSPROC = int32_t (*)(tagTOOLSESSION* tool, void* window, const char* library,
                                         FLTREGISTERPROC enter);
