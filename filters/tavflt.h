// The filter framework: how programs list tools, import, export, convert and build. Link `tavflt4`.
//
// Functions that return int32_t return 0 or a TFERR (filters/kit/codes.h) unless they say otherwise. A
// failure has then been logged once, and TavFlt_GetErrorA has its text. An option string may be null. A
// window is a desk::ZWND. One thread at a time uses a tool session and what belongs to it.
#pragma once

#include <optional>

#include "filters/kit/pages.h"
#include "filters/kit/session.h"
#include "manager/tav.h"

namespace uikit {
class IZRStream;
}

#pragma GCC visibility push(default)
extern "C" {

// ---- Tool sessions

// `manager` may be null for work without infobases, `root` for the usual key of tools, `locale` 0 for the
// user's.
int32_t TavFlt_BeginToolSession(tagTAVSESSION* manager, const uikit::Key* root, uint32_t locale,
                                tagTOOLSESSION** tool);
// Its filter sessions must have ended.
void TavFlt_EndToolSession(tagTOOLSESSION* tool);

// Finds the entry point type + procedure + "_" + postfix. The module stays loaded until the session ends.
// `module` and `key` may be null.
int32_t TavFlt_LoadToolA(tagTOOLSESSION* tool, const char* type, const char* name, const char* procedure,
                         void** module, void** address, std::optional<uikit::Key>* key);
// The length copied; 0 when there is no such text.
int32_t TavFlt_LoadStringA(tagTOOLSESSION* tool, uint32_t number, char* buffer, uint32_t size);
// A numbered resource of a kind such as "dialog"; a text when the kind is null.
int32_t TavFlt_LoadResource(tagTOOLSESSION* tool, uint32_t number, const char* kind, const void** bytes);
// The last failure of this thread.
const char* TavFlt_GetErrorA();
// FLTDELETE_*: what becomes of the files between transforms. Returns the mode that holds.
uint32_t TavFlt_SetAutoFileDeleteOptionA(tagTOOLSESSION* tool, uint32_t mode);
// Has no effect.
void TavFlt_LogFileToDeleteA(tagTOOLSESSION* tool, const char* file, uint32_t flags);

// ---- The registered tools

constexpr uint32_t FLT_NAME_SIZE = 128;  // of a buffer for a name or for patterns

int32_t TavFlt_RegisterToolsA(tagTOOLSESSION* tool, void* window, const char* library, uint32_t version,
                              uint32_t count, const tagFLTREGISTERTOOL* tools);
// Registers the tool libraries that are new or have changed. All arguments may be null; the pattern then
// means those beside the framework.
void TavFlt_AutoRegisterToolsA(tagTOOLSESSION* tool, void* window, const char* pattern);
void TavFlt_AutoRegisterFilterDlls();
// Registers one library, changed or not.
int32_t TavFlt_RegisterLibraryA(const char* library);
int32_t TavFlt_UnRegisterToolA(tagTOOLSESSION* tool, const char* type, const char* name);

// Without a name, the key of the type. What is changed through such a key is the user's.
int32_t TavFlt_RegOpenKeyA(tagTOOLSESSION* tool, const char* type, const char* name,
                           std::optional<uikit::Key>* key);
int32_t TavFlt_RegCreateKeyA(tagTOOLSESSION* tool, const char* type, const char* name,
                             std::optional<uikit::Key>* key);
int32_t TavFlt_CopyReg(const uikit::Key* source, const uikit::Key* destination);

int32_t TavFlt_GetDescriptiveNameA(tagTOOLSESSION* tool, const char* type, const char* name,
                                   char* displayName);
int32_t TavFlt_GetPatternsA(tagTOOLSESSION* tool, const char* type, const char* name, char* patterns);

enum : uint32_t {
  FLTLIST_SORTED = 0x40000000,
  FLTLIST_AUTO_DETECT = 0x20000000,  // a first entry with an empty key
  FLTLIST_VALUE = 0xFFFF,  // the number that a tool's value `valueName` must have; a missing one is 0
};
// The arrays end with null. The filter text is pairs of "Name (patterns)" and patterns, each ended by a zero,
// and a further zero. Any output may be null.
int32_t TavFlt_CreateToolListA(tagTOOLSESSION* tool, const char* type, const char* valueName,
                               uint32_t selector, char*** keys, char*** names, char** filterText,
                               uint32_t* count);
void TavFlt_DestroyToolListA(char** keys, char** names, char* filterText);
int32_t TavFlt_CreateFilterList(const char* type, char*** keys, char** filterText, uint32_t* count);
void TavFlt_DestroyFilterList(char** keys, char* filterText);
// 1 or 0.
int32_t TavFlt_IsFilterInList(const char* name, const char* const* names);
// The chain filters or transforms (`section`) of a tool, in their order: those of the option string when it
// has any, else those of the tool's key. TavFlt_DestroyToolListA frees the array.
int32_t TavFlt_CreateAttachedListA(tagTOOLSESSION* tool, const char* type, const char* name,
                                   const char* section, const char* options, char*** keys, uint32_t* count);
// The import filter that takes the place of an older filter library with its settings file, which may be
// null.
int32_t TavFlt_RemapV31FilterA(tagTOOLSESSION* tool, const char* remapType, const char* library,
                               const char* settingsFile, char* name);

// Takes out of `candidates`, which ends with null, the import filters that do not read this file.
int32_t TavFlt_AutoDetectByEliminationA(tagTOOLSESSION* tool, const char* file, char** candidates);
// May be called from any thread at any time, and the session may end meanwhile.
int32_t TavFlt_GetFileInfo(tagTOOLSESSION* tool, const char* type, const char* name, const char* file,
                           const char* options, tagTAVFLT_FILE_INFO* info);

// ---- Log and status. filters/kit/messages.h has the form of a message.

// Each of the three ends the log that was there; null or empty leaves none.
int32_t TavFlt_RegisterLogCallBackA(tagTOOLSESSION* tool, FLTLOGPROC callback, void* context);
int32_t TavFlt_RegisterLogReportTavA(tagTOOLSESSION* tool, const char* path);
int32_t TavFlt_RegisterLogTxrCallBack(tagTOOLSESSION* tool, tagTAV* infobase, TXRPROC procedure,
                                      void* context);
// With either flag, errors and warnings above the highest class reach the callback without a text.
enum : uint32_t { FLTLOG_TELL_SUPPRESSED = 0x06000000 };
void TavFlt_RegisterLogSeverity(tagTOOLSESSION* tool, uint32_t highestClass, uint32_t flags);
CLogMessage* TavFltX_GetLogMessageClass(tagTOOLSESSION* tool);

void TavFlt_LogMessageA(tagTOOLSESSION* tool, const tagFLTPOSINFO* position, const char* text,
                        uintptr_t first, uintptr_t second);
void TavFlt_FltLogMessageA(tagFLTSESSION* session, const tagFLTPOSINFO* position, const char* text,
                           uintptr_t first, uintptr_t second);

void TavFlt_RegisterStatusCallBackA(tagTOOLSESSION* tool, FLTSTATUSPROC callback, void* context);
// A filter session begins with the callback of its tool session.
void TavFlt_RegisterFltStatusCallBackA(tagFLTSESSION* session, FLTSTATUSPROC callback, void* context);
FLTSTATUSRET TavFlt_UpdateStatusA(tagTOOLSESSION* tool, uint32_t overall, uint32_t filePercent,
                                  const char* file, const char* position);
// 1 when the filter that is parsing has filled the position, else 0. `text` and `filterName` may be null.
int32_t TavFlt_GetFromPosInfoA(tagFLTSESSION* session, tagFLTPOSINFO* position, char* text, uint32_t textSize,
                               char* filterName);

// ---- Options. filters/kit/options.h reads them with less ado.

// Null when there are none.
tagFLTOPTREAD* TavFlt_OpenParseOptA(const uikit::Key* key, const char* options);
void TavFlt_CloseParseOpt(tagFLTOPTREAD* reader);
int32_t TavFlt_OptGetIntA(tagFLTOPTREAD* reader, const char* name, int32_t otherwise);
// These four: 1 when found, else 0.
int32_t TavFlt_OptGetStrA(tagFLTOPTREAD* reader, const char* name, const char* otherwise, char* buffer,
                          uint32_t size);
int32_t TavFlt_OptGetSectionStrA(tagFLTOPTREAD* reader, const char* section, const char* name,
                                 const char* otherwise, char* buffer, uint32_t size);
int32_t TavFlt_OptFindSectionA(tagFLTOPTREAD* reader, const char* section);
int32_t TavFlt_OptGetNextEntryA(tagFLTOPTREAD* reader, char* key, char* value, uint32_t size);
int32_t TavFlt_OptWriteSectionA(tagFLTOPTWRITE* writer, const char* section, int32_t deleteFirst);
int32_t TavFlt_OptWriteEntryA(tagFLTOPTWRITE* writer, const char* name, const char* text);
int32_t TavFlt_OptWriteIntA(tagFLTOPTWRITE* writer, const char* name, int32_t number);

// Copies, for TavFlt_DestroyOptionStringA. For a null text `copy` is left alone.
int32_t TavFlt_NewOptionStringA(const char* options, char** copy);
// The form to store.
int32_t TavFlt_StripPassPhrasesA(const char* options, char** copy);
void TavFlt_DestroyOptionStringA(char* copy);

// ---- Filter sessions

// Files into files. Without a To tool the codes end in the framework.
int32_t TavFlt_BeginConversionSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                       tagFLTSESSION** session);
// Files into an infobase that the caller has open and saves. With a procedure, that gets the records' tokens.
// TavFlt_CloseOutputFile tells how it ended; else the end of the session closes it.
int32_t TavFlt_BeginImportSessionA(tagTOOLSESSION* tool, const char* options, tagTAV* infobase,
                                   TXRPROC procedure, void* context, tagFLTSESSION** session);
// Tokens of an infobase into files: open an output, feed the procedure, close the output. The procedure
// answers 0 to go on.
int32_t TavFlt_BeginExportSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session);
// The same with a procedure that answers as the manager expects.
int32_t TavFlt_FromTavApiToFilterA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session);
// The tokens that follow are those of another infobase.
int32_t TavFlt_ResetExportTav(tagFLTSESSION* session, tagTAV* infobase);
void TavFlt_EndFilterSession(tagFLTSESSION* session);

// Puts the chain filters of the option string, else those of the named tool, in front of the writer. Call it
// before a From filter is loaded.
int32_t TavFlt_LoadChainFiltersA(tagFLTSESSION* session, const char* type, const char* name,
                                 const char* options);
int32_t TavFlt_LoadFromFilterA(tagFLTSESSION* session, const char* name, const char* options,
                               tagFLTLINK** link);
int32_t TavFlt_ParseFileA(tagFLTLINK* link, const char* file);
void TavFlt_UnloadFromFilter(tagFLTLINK* link);
// Those three in one.
int32_t TavFlt_ImportFileA(tagFLTSESSION* session, const char* name, const char* file);
// A file that fails is logged, and the next is read. The list fails when it is stopped or no file could be
// read.
int32_t TavFlt_ParseFileListA(tagFLTSESSION* session, const tagFLTFILELIST* list);

int32_t TavFlt_OpenOutputFileA(tagFLTSESSION* session, const char* file);
// For a To filter that writes to streams. The stream stays the caller's.
int32_t TavFlt_BeginOutputStream(tagFLTSESSION* session, uikit::IZRStream* stream);
int32_t TavFlt_CloseOutputFile(tagFLTSESSION* session);
// Closes the output and opens the next. The pattern knows %D, %F and %X (folder, name and extension of the
// first output), %C (the count) and %S (`text`); null means "%D%F%C.%X".
int32_t TavFlt_SplitOutputFileA(tagFLTSESSION* session, const char* pattern, const char* text);
// For chain filters: a request to the From filter that is parsing.
int32_t TavFlt_RequestFromFilter(tagFLTSESSION* session, FLTREQUEST request, void* data, uintptr_t number);

// ---- Steps

// The build information and the lists may be null where a step needs none.
int32_t TavFlt_DoStepA(tagTOOLSESSION* tool, const char* name, const char* options, STEPBUILDTYPE buildType,
                       _FLTBUILDINFO* buildInfo, const tagFLTFILELIST* input, const tagFLTFILELIST* output);
// Converts the input into the first node of the output. Name, reader and type are not used.
int32_t TavFlt_DoStepConvertA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                              STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                              const tagFLTFILELIST* output);
// The same, reporting base + percent / divisor.
int32_t TavFlt_DoStepConvertWithStatusA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                                        STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                                        const tagFLTFILELIST* output, uint32_t base, uint32_t divisor);

// ---- Sheets and dialogs. Without a display or `tavfltui4` they answer TFERR_NO_LIBRARY; a cancelled sheet
// TFERR_CANCELLED.

enum : uint32_t { FLTSHEET_PROPERTIES_OF = 1, FLTSHEET_ICON = 2, FLTSHEET_ICON_RESOURCE = 4 };
struct tagFLTSHEET {
  uint32_t flags = 0;
  void* parent = nullptr;
  uintptr_t icon = 0;             // a const desk::Picture*, or the number of one of the framework's
  const char* caption = nullptr;  // null: the name of the first tool
};

enum : uint32_t { FLTENTRY_PAGES = 1, FLTENTRY_START = 2 };
struct tagFLTSHEETENTRY {
  uint32_t flags = 0;
  const char* type = nullptr;
  const char* name = nullptr;
  const char* options = nullptr;
  // After OK it gets a new string, for TavFlt_DestroyOptionStringA. Null: changes go into the user's
  // settings.
  char** changed = nullptr;
  uintptr_t callerValue = 0;
  const flt::OptionPage* pages = nullptr;  // with FLTENTRY_PAGES, in place of a tool
  uint32_t pageCount = 0;
};

// The pages of a tool and of its chain filters and transforms.
int32_t TavFlt_OptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* sheet, const char* type,
                             const char* name, uintptr_t callerValue, const char* options, char** changed);
// The same for `count` entries (negative: any number), up to one that has neither type nor pages.
int32_t TavFlt_BuildOptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* sheet,
                                  const tagFLTSHEETENTRY* entries, int32_t count);
// Needs no display.
int32_t TavFlt_OptionDialogPageCountA(tagTOOLSESSION* tool, const char* type, const char* name,
                                      int32_t* count);

enum : uint32_t {
  FLTURL_SEVERAL = 0x1,
  FLTURL_HELP = 0x2,
  FLTURL_ADD = 0x4,  // these two: what the OK button reads
  FLTURL_SELECT = 0x8,
  FLTURL_CONFIGURE = 0x10,
  FLTURL_CHECK_SYNTAX = 0x20,
};
struct tagFLTURLREQUEST {
  uint32_t size = sizeof(tagFLTURLREQUEST);
  void* owner = nullptr;
  const char* caption = nullptr;
  char* url = nullptr;   // in and out; typed addresses come back in double quotes
  uint32_t urlSize = 0;  // afterwards the length of the text
  tagTOOLSESSION* tool = nullptr;
  const char* const* filters = nullptr;
  const char* const* displayNames = nullptr;
  uint32_t filterCount = 0;
  uint32_t chosenFilter = 0;
  uint32_t flags = 0;
  const char* helpTopic = nullptr;
};
// 1 after OK, 0 after Cancel.
int32_t TavFlt_OpenUrlDlgA(tagFLTURLREQUEST* request);
// Has no dialog, and answers -1.
int32_t TavFlt_OpenUrlDlgExA(tagFLTURLREQUEST* request);
// Says that it is not there, and answers 0.
int32_t TavFlt_OpenUrlDlgW(void* request);
}
#pragma GCC visibility pop
