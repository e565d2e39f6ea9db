// The functions that a tool library exports as extern "C". The comments contain the beginnings of their
// names. The postfix of the tool follows after an underscore: an import filter with the postfix "Lines"
// exports FromFltInit_Lines and FromFltIsMyFile_Lines. For a complete filter, see examples/recipes.cpp.
// Filters in this source tree use the macros in entry_points.h instead.
//
// To build a filter for an installed suite, put it into the folder that contains tavflt4.so. The name of its
// file must be in lowercase:
//
//   g++ -std=c++20 -shared -fPIC -I/usr/local/include/brixa recipes.cpp -Wl,-z,defs
//       -o /usr/local/lib/brixa/recipes.so
//
// Programs expect texts in Windows-1252. If your source files are in UTF-8 and contain umlauts or accents,
// also use the option -fexec-charset=windows-1252.
//
// With `-z defs`, the linker reports functions that no library exports. Without this option, a filter that
// calls such a function can be built but not loaded, and is missing in the lists of filters without a
// message. To find out why a filter can't be loaded, set the environment variable BRIXA_TRACE: programs then
// print the reason.
#pragma once

#include "filters/kit/session.h"

// FromFltInit
using FLTFROMINITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                    tagFLTFROMINFO*);
// ToFltInit
using FLTTOINITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                  tagFLTTOINFO*);
// ChainFltInit
using FLTCHAININITPROC = int32_t (*)(uint32_t version, tagFLTSESSION*, tagFLTOPTREAD*, const char* name,
                                     TFCODEPROC next, void* nextContext, tagFLTCHAININFO*);
// FromFltIsMyFile or TransformIsMyFile
using FLTISMYFILEPROC = ISMYFILE (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* file);
// FromFltFileInfo
using FLTFILEINFOPROC = int32_t (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* file, tagTAVFLT_FILE_INFO*);
// Transform
using FLTTRANSFORMPROC = int32_t (*)(tagTOOLSESSION*, tagFLTOPTREAD*, const char* name, const char* input,
                                     const char* output);
// Step
using FLTSTEPPROC = int32_t (*)(tagTOOLSESSION*, const char* name, tagFLTOPTREAD*, STEPBUILDTYPE,
                                const tagFLTFILELIST* input, const tagFLTFILELIST* output);

// BrixaTools_RegisterA, without a postfix. To register its tools, it calls `enter` with FLT_VERSION, a table
// of the tools, and the other arguments that it has received. Programs call it for each new library in the
// folder that contains tavflt4.so.
using FLTREGISTERTOOLSPROC = int32_t (*)(tagTOOLSESSION* tool, void* window, const char* library,
                                         FLTREGISTERPROC enter);
