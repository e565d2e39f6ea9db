// The interface of the filter framework. Programs use it to list filters and other tools, to import, export
// and convert files, and to run the steps of a build. Link `tavflt4`.
//
// Functions that return int32_t return 0 or a TFERR (filters/kit/codes.h), unless their comment says
// otherwise. If they fail, the reason has already been logged, and TavFlt_GetErrorA returns it. Option
// strings may be null. Parameters for windows expect a desk::ZWND. Only one thread at a time can use a tool
// session and everything that belongs to it.
#pragma once

#include <optional>

#include "filters/kit/option_pages.h"
#include "filters/kit/session.h"
#include "manager/tav.h"

namespace uikit {
class IZRStream;
}

#pragma GCC visibility push(default)
extern "C" {

// ---- Tool sessions

// Begins a tool session, which most other functions need. `manager` may be null if no infobases are used.
// `root` is the settings key that contains the tools, or null for the default. `locale` is 0 for the user's
// language.
int32_t TavFlt_BeginToolSession(tagTAVSESSION* manager, const uikit::Key* root, uint32_t locale,
                                tagTOOLSESSION** tool);
// Ends a tool session. End all filter sessions that belong to it first.
void TavFlt_EndToolSession(tagTOOLSESSION* tool);

// Loads a tool's library, and finds the function whose name is type + procedure + "_" + the tool's postfix
// (see tagFLTREGISTERTOOL). The library remains loaded until the session ends. `module` and `key` may be
// null.
int32_t TavFlt_LoadToolA(tagTOOLSESSION* tool, const char* type, const char* name, const char* procedure,
                         void** module, void** address, std::optional<uikit::Key>* key);
// Copies the string with this ID from the framework's resources to `buffer`, in the user's language. Returns
// the length of the copy, or 0 if there is no such string.
int32_t TavFlt_LoadStringA(tagTOOLSESSION* tool, uint32_t number, char* buffer, uint32_t size);
// Finds the resource with this ID in the framework. `kind` is the type of resource, such as "dialog", or null
// for a string.
int32_t TavFlt_LoadResource(tagTOOLSESSION* tool, uint32_t number, const char* kind, const void** bytes);
// Returns the text of the last error that occurred in this thread.
const char* TavFlt_GetErrorA();
// Sets whether to delete the intermediate files that transforms create (FLTDELETE_*). Transforms are tools
// that convert files before an import or after an export. Returns the mode that now applies, which is the old
// one if `mode` is invalid.
uint32_t TavFlt_SetAutoFileDeleteOptionA(tagTOOLSESSION* tool, uint32_t mode);
// Has no effect.
void TavFlt_LogFileToDeleteA(tagTOOLSESSION* tool, const char* file, uint32_t flags);

// ---- The registered tools: filters, transforms, steps and others. Each one has a settings key.

constexpr uint32_t FLT_NAME_SIZE = 128;  // size of a buffer for a tool's name or file name patterns

int32_t TavFlt_RegisterToolsA(tagTOOLSESSION* tool, void* window, const char* library, uint32_t version,
                              uint32_t count, const tagFLTREGISTERTOOL* tools);
// Registers the tools in all libraries that match the file name pattern and are new or have changed. All
// arguments may be null. Without a pattern, searches the folder that contains the framework.
void TavFlt_AutoRegisterToolsA(tagTOOLSESSION* tool, void* window, const char* pattern);
void TavFlt_AutoRegisterFilterDlls();
// Registers the tools in a library, even if it hasn't changed.
int32_t TavFlt_RegisterLibraryA(const char* library);
int32_t TavFlt_UnRegisterToolA(tagTOOLSESSION* tool, const char* type, const char* name);

// Opens the settings key of a tool. If `name` is null or empty, opens the key that contains all tools of this
// type. Changes through this key are stored in the user's settings.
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
  FLTLIST_AUTO_DETECT = 0x20000000,  // adds a first entry for automatic detection, with an empty key
  // The bits of the selector that contain a number. If TavFlt_CreateToolListA gets a `valueName`, the list
  // contains only tools whose setting with this name equals this number. A missing setting is treated as 0.
  FLTLIST_VALUE = 0xFFFF,
};
// Lists the tools of one type that match `selector` (FLTLIST_*). Both arrays end with null. `filterText` is
// for file dialogs. For each tool, it contains the strings "Name (patterns)" and "patterns". Each string ends
// with a zero, and another zero follows at the end. Any output may be null.
int32_t TavFlt_CreateToolListA(tagTOOLSESSION* tool, const char* type, const char* valueName,
                               uint32_t selector, char*** keys, char*** names, char** filterText,
                               uint32_t* count);
void TavFlt_DestroyToolListA(char** keys, char** names, char* filterText);
int32_t TavFlt_CreateFilterList(const char* type, char*** keys, char** filterText, uint32_t* count);
void TavFlt_DestroyFilterList(char** keys, char* filterText);
// Returns 1 if the list contains this name, and otherwise 0. The list ends with null.
int32_t TavFlt_IsFilterInList(const char* name, const char* const* names);
// Lists the tools that are attached to another tool. `section` is FLTTYPE_CHAIN or FLTTYPE_TRANSFORM. If the
// option string contains attached tools of this type, only these are listed, in the order of the string.
// Otherwise, those in the tool's key are listed, in the order of the positions that are stored there. Release
// the array with TavFlt_DestroyToolListA.
int32_t TavFlt_CreateAttachedListA(tagTOOLSESSION* tool, const char* type, const char* name,
                                   const char* section, const char* options, char*** keys, uint32_t* count);
// Finds the import filter that replaces a filter library from version 3.1. The result may depend on the
// library's settings file, which may be null.
int32_t TavFlt_RemapV31FilterA(tagTOOLSESSION* tool, const char* remapType, const char* library,
                               const char* settingsFile, char* name);

// Removes all import filters that aren't suitable for this file from `candidates`, an array of names that
// ends with null.
int32_t TavFlt_AutoDetectByEliminationA(tagTOOLSESSION* tool, const char* file, char** candidates);
// Gets information about a file from the filter that reads it. Can be called from any thread at any time,
// even if the session ends in the meantime.
int32_t TavFlt_GetFileInfo(tagTOOLSESSION* tool, const char* type, const char* name, const char* file,
                           const char* options, tagTAVFLT_FILE_INFO* info);

// ---- Log and status. The format of the messages is described in filters/kit/messages.h.

// Each of these three functions ends the current log and begins a new one. If `callback`, `path` or
// `procedure` is null or empty, no new log begins.
int32_t TavFlt_RegisterLogCallBackA(tagTOOLSESSION* tool, FLTLOGPROC callback, void* context);
int32_t TavFlt_RegisterLogReportTavA(tagTOOLSESSION* tool, const char* path);
int32_t TavFlt_RegisterLogTxrCallBack(tagTOOLSESSION* tool, tagTAV* infobase, TXRPROC procedure,
                                      void* context);
// If either bit is set in `flags`, the log callback is also called for errors and warnings that aren't logged
// because of `highestClass`. For these, the callback gets a null text, so that it can count them.
enum : uint32_t { FLTLOG_TELL_SUPPRESSED = 0x06000000 };
void TavFlt_RegisterLogSeverity(tagTOOLSESSION* tool, uint32_t highestClass, uint32_t flags);
CLogMessage* TavFltX_GetLogMessageClass(tagTOOLSESSION* tool);

void TavFlt_LogMessageA(tagTOOLSESSION* tool, const tagFLTPOSINFO* position, const char* text,
                        uintptr_t first, uintptr_t second);
void TavFlt_FltLogMessageA(tagFLTSESSION* session, const tagFLTPOSINFO* position, const char* text,
                           uintptr_t first, uintptr_t second);

void TavFlt_RegisterStatusCallBackA(tagTOOLSESSION* tool, FLTSTATUSPROC callback, void* context);
// Sets the callback that shows the progress of this filter session. By default, the callback of the tool
// session is used.
void TavFlt_RegisterFltStatusCallBackA(tagFLTSESSION* session, FLTSTATUSPROC callback, void* context);
FLTSTATUSRET TavFlt_UpdateStatusA(tagTOOLSESSION* tool, uint32_t overall, uint32_t filePercent,
                                  const char* file, const char* position);
// Gets the position in the source file from the filter that is reading it. Returns 1, or 0 if the position
// isn't known. `text` and `filterName` may be null.
int32_t TavFlt_GetFromPosInfoA(tagFLTSESSION* session, tagFLTPOSINFO* position, char* text, uint32_t textSize,
                               char* filterName);

// ---- Options. The functions in filters/kit/options.h are easier to use.

// Opens the options in an option string or a settings key for reading. Returns null if there are no options.
tagFLTOPTREAD* TavFlt_OpenParseOptA(const uikit::Key* key, const char* options);
void TavFlt_CloseParseOpt(tagFLTOPTREAD* reader);
int32_t TavFlt_OptGetIntA(tagFLTOPTREAD* reader, const char* name, int32_t otherwise);
// The next four functions return 1 if they find the option, section or entry, and otherwise 0.
int32_t TavFlt_OptGetStrA(tagFLTOPTREAD* reader, const char* name, const char* otherwise, char* buffer,
                          uint32_t size);
int32_t TavFlt_OptGetSectionStrA(tagFLTOPTREAD* reader, const char* section, const char* name,
                                 const char* otherwise, char* buffer, uint32_t size);
int32_t TavFlt_OptFindSectionA(tagFLTOPTREAD* reader, const char* section);
int32_t TavFlt_OptGetNextEntryA(tagFLTOPTREAD* reader, char* key, char* value, uint32_t size);
int32_t TavFlt_OptWriteSectionA(tagFLTOPTWRITE* writer, const char* section, int32_t deleteFirst);
int32_t TavFlt_OptWriteEntryA(tagFLTOPTWRITE* writer, const char* name, const char* text);
int32_t TavFlt_OptWriteIntA(tagFLTOPTWRITE* writer, const char* name, int32_t number);

// Copies an option string. Release the copy with TavFlt_DestroyOptionStringA. If `options` is null, `copy`
// doesn't change.
int32_t TavFlt_NewOptionStringA(const char* options, char** copy);
// Copies an option string without its passwords, so that the copy can be stored.
int32_t TavFlt_StripPassPhrasesA(const char* options, char** copy);
void TavFlt_DestroyOptionStringA(char* copy);

// ---- Filter sessions

// Begins a conversion of files to other files. `toName` is the export filter that writes them. If it is
// empty, no files are written, and only the framework itself processes what the import filters send.
int32_t TavFlt_BeginConversionSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                       tagFLTSESSION** session);
// Begins an import of files into an infobase, which the caller must open and save. If `procedure` isn't null,
// the records are not written to the infobase, but passed to `procedure` as tokens (common/txr.h).
// TavFlt_CloseOutputFile returns the result of the import. If the caller doesn't call it, the output is
// closed at the end of the session.
int32_t TavFlt_BeginImportSessionA(tagTOOLSESSION* tool, const char* options, tagTAV* infobase,
                                   TXRPROC procedure, void* context, tagFLTSESSION** session);
// Begins an export of records from an infobase to files. Afterward, open an output file, pass the tokens of
// the records to the returned procedure, and close the output file. The procedure returns 0, or an error if
// it can't continue.
int32_t TavFlt_BeginExportSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session);
// Begins an export like TavFlt_BeginExportSessionA, but returns a procedure that can be passed to the
// manager's functions, because it returns the values that they expect from a TXRPROC.
int32_t TavFlt_FromTavApiToFilterA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session);
// Selects another infobase as the source of an export. Must be called before the first token from this
// infobase is passed.
int32_t TavFlt_ResetExportTav(tagFLTSESSION* session, tagTAV* infobase);
void TavFlt_EndFilterSession(tagFLTSESSION* session);

// Inserts chain filters, which can change codes on their way to the writer. Uses the chain filters in the
// option string or, if it contains none, those of the named tool. Must be called before an import filter is
// loaded.
int32_t TavFlt_LoadChainFiltersA(tagFLTSESSION* session, const char* type, const char* name,
                                 const char* options);
int32_t TavFlt_LoadFromFilterA(tagFLTSESSION* session, const char* name, const char* options,
                               tagFLTLINK** link);
int32_t TavFlt_ParseFileA(tagFLTLINK* link, const char* file);
void TavFlt_UnloadFromFilter(tagFLTLINK* link);
// Loads the filter, reads the file and unloads the filter.
int32_t TavFlt_ImportFileA(tagFLTSESSION* session, const char* name, const char* file);
// Reads all files in a list. Files that can't be read are logged and skipped. Returns an error if the user
// cancels, if no file could be read, or if the output could not be split.
int32_t TavFlt_ParseFileListA(tagFLTSESSION* session, const tagFLTFILELIST* list);

int32_t TavFlt_OpenOutputFileA(tagFLTSESSION* session, const char* file);
// Begins writing the output to a stream instead of a file, for export filters that support this. The caller
// still owns the stream.
int32_t TavFlt_BeginOutputStream(tagFLTSESSION* session, uikit::IZRStream* stream);
int32_t TavFlt_CloseOutputFile(tagFLTSESSION* session);
// Closes the output file and opens the next one. The pattern for its name can contain %D, %F and %X (folder,
// name and extension of the first output file), %C (the number of earlier output files) and %S (`text`). If
// the pattern is null, "%D%F%C.%X" is used.
int32_t TavFlt_SplitOutputFileA(tagFLTSESSION* session, const char* pattern, const char* text);
// Sends a request from a chain filter to the import filter that is reading a file.
int32_t TavFlt_RequestFromFilter(tagFLTSESSION* session, FLTREQUEST request, void* data, uintptr_t number);

// ---- Steps

// Runs a step of a build. The build information and the lists may be null if the step doesn't need them.
int32_t TavFlt_DoStepA(tagTOOLSESSION* tool, const char* name, const char* options, STEPBUILDTYPE buildType,
                       _FLTBUILDINFO* buildInfo, const tagFLTFILELIST* input, const tagFLTFILELIST* output);
// Converts the input files to a single file, the first one in the output list. Ignores `name`, `reader` and
// `buildType`.
int32_t TavFlt_DoStepConvertA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                              STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                              const tagFLTFILELIST* output);
// Converts files like TavFlt_DoStepConvertA, and reports the progress as base + percent / divisor, so that
// the conversion can be one of several stages.
int32_t TavFlt_DoStepConvertWithStatusA(tagTOOLSESSION* tool, const char* name, tagFLTOPTREAD* reader,
                                        STEPBUILDTYPE buildType, const tagFLTFILELIST* input,
                                        const tagFLTFILELIST* output, uint32_t base, uint32_t divisor);

// ---- Option sheets and dialogs. If there is no display or `tavfltui4` isn't installed, these functions
// return TFERR_NO_LIBRARY. They return TFERR_CANCELLED if the user cancels an option sheet.

enum : uint32_t { FLTSHEET_PROPERTIES_OF = 1, FLTSHEET_ICON = 2, FLTSHEET_ICON_RESOURCE = 4 };
struct tagFLTSHEET {
  uint32_t flags = 0;
  void* parent = nullptr;
  uintptr_t icon = 0;             // const desk::Picture*, or the ID of a picture in the framework
  const char* caption = nullptr;  // if null, the name of the first tool is shown
};

enum : uint32_t { FLTENTRY_PAGES = 1, FLTENTRY_START = 2 };
struct tagFLTSHEETENTRY {
  uint32_t flags = 0;
  const char* type = nullptr;
  const char* name = nullptr;
  const char* options = nullptr;
  // Receives the changed option string if the user clicks OK. Release it with TavFlt_DestroyOptionStringA. If
  // `changed` is null, the changes are stored in the user's settings instead.
  char** changed = nullptr;
  uintptr_t callerValue = 0;
  // The option pages to show instead of a tool's pages. Used only with FLTENTRY_PAGES.
  const flt::OptionPage* pages = nullptr;
  uint32_t pageCount = 0;
};

// Shows the option pages of a tool and of its chain filters and transforms.
int32_t TavFlt_OptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* sheet, const char* type,
                             const char* name, uintptr_t callerValue, const char* options, char** changed);
// Shows the option pages of several entries in one sheet. The list ends after `count` entries or with the
// first entry that has neither a type nor pages. If `count` is negative, only such an entry ends the list.
int32_t TavFlt_BuildOptionDialogA(tagTOOLSESSION* tool, const tagFLTSHEET* sheet,
                                  const tagFLTSHEETENTRY* entries, int32_t count);
// Counts the option pages of a tool. This function works without a display.
int32_t TavFlt_OptionDialogPageCountA(tagTOOLSESSION* tool, const char* type, const char* name,
                                      int32_t* count);

enum : uint32_t {
  FLTURL_SEVERAL = 0x1,
  FLTURL_HELP = 0x2,
  // These two flags set the caption of the OK button to "Add" or "Select".
  FLTURL_ADD = 0x4,
  FLTURL_SELECT = 0x8,
  FLTURL_CONFIGURE = 0x10,
  FLTURL_CHECK_SYNTAX = 0x20,
};
struct tagFLTURLREQUEST {
  uint32_t size = sizeof(tagFLTURLREQUEST);
  void* owner = nullptr;
  const char* caption = nullptr;
  char* url = nullptr;   // input and output; URLs that the user has typed are in double quotes
  uint32_t urlSize = 0;  // size of the buffer; afterward, length of the text
  tagTOOLSESSION* tool = nullptr;
  const char* const* filters = nullptr;
  const char* const* displayNames = nullptr;
  uint32_t filterCount = 0;
  uint32_t chosenFilter = 0;
  uint32_t flags = 0;
  const char* helpTopic = nullptr;
};
// Lets the user enter a URL. Returns 1 after OK, and 0 after Cancel.
int32_t TavFlt_OpenUrlDlgA(tagFLTURLREQUEST* request);
// Doesn't show a dialog, and returns -1.
int32_t TavFlt_OpenUrlDlgExA(tagFLTURLREQUEST* request);
// Shows a message that this function isn't available, and returns 0.
int32_t TavFlt_OpenUrlDlgW(void* request);
}
#pragma GCC visibility pop
