// Macros that define the functions that a tool library exports. One source file of the library contains,
// outside any namespace:
//
//   constexpr tagFLTREGISTERTOOL kTools[] = {{FLTTYPE_FROM, "RTF", "", 571, 585, "{Options:OLE=1}"}};
//   FLT_LIBRARY(kTools)
//   FLT_READER(, rtf::FromRTF)                // the first argument is the postfix, which is empty here
//   FLT_FILE_TEST(FromFlt, , rtf::IsRtfFile)
//   FLT_PAGES(FromFlt, , rtf::ReaderPages)
//
// The CMakeLists.txt of the library must call `tool_library(...)`, as the one in filters/flat_file/ does. For
// an example of the source code, see filters/kit/testing/lines/.
#pragma once

#include <span>

#include "filters/kit/exported_functions.h"
#include "filters/kit/filter.h"
#include "filters/kit/option_pages.h"

#define FLT_EXPORT extern "C" __attribute__((visibility("default")))

namespace flt {

// Arguments for functions that test files, read information about files, transform files or run build steps.
struct FileCall {
  tagTOOLSESSION* tool;
  tagFLTOPTREAD* options;
  std::string file;
};
struct TransformCall {
  tagTOOLSESSION* tool;
  tagFLTOPTREAD* options;
  std::string name, input, output;
};
struct StepCall {
  tagTOOLSESSION* tool;
  std::string name;
  tagFLTOPTREAD* options;
  STEPBUILDTYPE buildType;
  const tagFLTFILELIST *input, *output;  // may be null

  // These functions return the first file in each list, or an empty node if there is none.
  tagFLTFILENODE Input() const { return input && input->first ? *input->first : tagFLTFILENODE{}; }
  tagFLTFILENODE Output() const { return output && output->first ? *output->first : tagFLTFILENODE{}; }
};

constexpr bool IsFltVersionCurrentEnough(uint32_t version) {
  return version >> 8 == FLT_VERSION >> 8 && version >= FLT_VERSION;
}

// These functions transfer ownership of the filter to the returned struct. To delete the filter, call the
// struct's function `end`. The struct's member `instance` points to the base class of the filter, such as
// CFromFilter.
tagFLTFROMINFO MakeFilterInfo(std::unique_ptr<CFromFilter> reader, uint32_t mode = FLTMODE_NAME);
tagFLTTOINFO MakeFilterInfo(std::unique_ptr<CToFilter> writer, uint32_t mode = FLTMODE_NAME);
tagFLTCHAININFO MakeFilterInfo(std::unique_ptr<ChainFilter> filter);

template <typename Filter, typename Info>
int32_t InitFilter(uint32_t version, const FilterStartInfo& start, Info* info) {
  if (!start.session || !IsFltVersionCurrentEnough(version)) return TFERR_VERSION;
  return CatchExceptions(start.session->tool, [&] {
    if constexpr (std::derived_from<Filter, ChainFilter>) {
      *info = MakeFilterInfo(std::make_unique<Filter>(start));
    } else {
      *info = MakeFilterInfo(std::make_unique<Filter>(start), Filter::kMode);
    }
    return 0;
  });
}

int32_t GetPages(std::vector<OptionPage> (*describe)(const tagFLTOPTDATA&), const tagFLTOPTDATA* data,
                 OptionPage* pages, uint32_t maxPages, uint32_t* flags, int32_t* count);
// Registers the library that contains this code with the framework. Returns 0, or 1 if that fails.
int32_t RegisterOwnLibrary();

}  // namespace flt

// `prepare` is called with a tagTOOLSESSION* before the tools are registered. It can write additional
// settings under the session's `tools` key.
#define FLT_LIBRARY(table) FLT_LIBRARY_WITH_KEYS(table, [](tagTOOLSESSION*) {})
#define FLT_LIBRARY_WITH_KEYS(table, prepare)                                                      \
  FLT_EXPORT int32_t BrixaTools_RegisterA(tagTOOLSESSION* tool, void* window, const char* library, \
                                          FLTREGISTERPROC enter) {                                 \
    return flt::CatchExceptions(tool, [&] {                                                        \
      prepare(tool);                                                                               \
      return enter(tool, window, library, FLT_VERSION, std::size(table), std::data(table));        \
    });                                                                                            \
  }                                                                                                \
  FLT_EXPORT int32_t DllRegisterServer() {                                                         \
    return flt::RegisterOwnLibrary();                                                              \
  }                                                                                                \
  FLT_EXPORT int32_t DllUnregisterServer() {                                                       \
    return 1;                                                                                      \
  }

#define FLT_READER(postfix, Reader)                                                                          \
  FLT_EXPORT int32_t FromFltInit_##postfix(uint32_t version, tagFLTSESSION* session, tagFLTOPTREAD* options, \
                                           const char* name, tagFLTFROMINFO* info) {                         \
    return flt::InitFilter<Reader>(version, {session, options, flt::ToStringView(name)}, info);              \
  }

#define FLT_WRITER(postfix, Writer)                                                                        \
  FLT_EXPORT int32_t ToFltInit_##postfix(uint32_t version, tagFLTSESSION* session, tagFLTOPTREAD* options, \
                                         const char* name, tagFLTTOINFO* info) {                           \
    return flt::InitFilter<Writer>(version, {session, options, flt::ToStringView(name)}, info);            \
  }

#define FLT_CHAIN(postfix, Filter)                                                                        \
  FLT_EXPORT int32_t ChainFltInit_##postfix(uint32_t version, tagFLTSESSION* session,                     \
                                            tagFLTOPTREAD* options, const char* name, TFCODEPROC next,    \
                                            void* context, tagFLTCHAININFO* info) {                       \
    return flt::InitFilter<Filter>(version, {session, options, flt::ToStringView(name), {next, context}}, \
                                   info);                                                                 \
  }

// `test` has the signature ISMYFILE test(const flt::FileCall&). If it throws, the result is ISMYFILE_NO.
#define FLT_FILE_TEST(type, postfix, test)                                                   \
  FLT_EXPORT ISMYFILE type##IsMyFile_##postfix(tagTOOLSESSION* tool, tagFLTOPTREAD* options, \
                                               const char* file) {                           \
    const int32_t answer = flt::CatchExceptions(tool, [&] {                                  \
      return test(flt::FileCall{tool, options, std::string(flt::ToStringView(file))});       \
    });                                                                                      \
    return answer < 0 ? ISMYFILE_NO : static_cast<ISMYFILE>(answer);                         \
  }

// `tell` has the signature int32_t tell(const flt::FileCall&, tagTAVFLT_FILE_INFO*). It may be called on any
// thread.
#define FLT_FILE_INFO(postfix, tell)                                                                   \
  FLT_EXPORT int32_t FromFltFileInfo_##postfix(tagTOOLSESSION* tool, tagFLTOPTREAD* options,           \
                                               const char* file, tagTAVFLT_FILE_INFO* info) {          \
    if (!tool || !info || flt::ToStringView(file).empty()) return TFERR_GENERAL;                       \
    return flt::CatchExceptions(tool, [&] { return tell(flt::FileCall{tool, options, file}, info); }); \
  }

// `describe` has the signature std::vector<flt::OptionPage> describe(const tagFLTOPTDATA&).
#define FLT_PAGES(type, postfix, describe)                                                            \
  FLT_EXPORT int32_t type##GetPages_##postfix(tagTOOLSESSION*, const tagFLTOPTDATA* data,             \
                                              flt::OptionPage* pages, uint32_t room, uint32_t* flags, \
                                              int32_t* count) {                                       \
    return flt::GetPages(describe, data, pages, room, flags, count);                                  \
  }

// `run` has the signature int32_t run(const flt::TransformCall&).
#define FLT_TRANSFORM(postfix, run)                                                                      \
  FLT_EXPORT int32_t Transform_##postfix(tagTOOLSESSION* tool, tagFLTOPTREAD* options, const char* name, \
                                         const char* input, const char* output) {                        \
    if (!tool || !name || !input || !output) return TFERR_PARAMETER;                                     \
    return flt::CatchExceptions(tool, [&] {                                                              \
      return run(flt::TransformCall{tool, options, name, input, output});                                \
    });                                                                                                  \
  }

// `run` has the signature int32_t run(const flt::StepCall&).
#define FLT_STEP(postfix, run)                                                                      \
  FLT_EXPORT int32_t Step_##postfix(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* options, \
                                    STEPBUILDTYPE type, const tagFLTFILELIST* input,                \
                                    const tagFLTFILELIST* output) {                                 \
    if (!tool || !name) return TFERR_PARAMETER;                                                     \
    return flt::CatchExceptions(tool, [&] {                                                         \
      return run(flt::StepCall{tool, name, options, type, input, output});                          \
    });                                                                                             \
  }
