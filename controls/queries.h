// Functions for queries: translating and storing them, the dialogs in which users enter them, and a window
// that shows a query as a map. controls/controls_library_startup.h describes rules that apply to all
// functions.
//
// A query can start with "[CQC:name]", which names the component that translates it (query/component.h).
// Buffer sizes include the terminating zero.
#pragma once

#include "controls/controls_library_startup.h"
#include "query/component.h"

namespace desk {
class Font;
}

// --- Query text. The functions return 0, QUERY_FAILED, or QUERY_BUFFER_TOO_SMALL and an empty string ---

inline constexpr int32_t QUERY_PREFIX_TOO_LONG = 20;

// Splits a query into the name of its component (`name`) and the text after the prefix (`*rest`). If there is
// no prefix, `name` receives the name of the component for advanced queries. `name` can be null. Returns
// QUERY_PREFIX_TOO_LONG if the name was cut off.
ZRCTRL_EXPORT int32_t Query_StripQuerySyntaxA(const char* query, char* name, uint32_t size,
                                              const char** rest);
// Inserts the prefix before a query of `*length` bytes, including its terminating zero, and adds the length
// of the prefix to `*length`. If the result is QUERY_PREFIX_TOO_LONG, nothing was changed.
ZRCTRL_EXPORT int32_t Query_InsertQuerySyntaxA(char* query, uint32_t* length, uint32_t capacity,
                                               const char* name);

// Translates a query from the syntax that users type to the one that the engine understands (server syntax).
// If `selected` is nonzero, the translated query searches only the checked branches. If the query is
// incorrect, returns QUERY_FAILED, sets the error text, and translates the part before the error. If the
// query's component doesn't exist, returns 0, but copies the query without translating it.
ZRCTRL_EXPORT int32_t Query_TranslateA(const char* query, char* buffer, uint32_t size, int32_t selected);
ZRCTRL_EXPORT int32_t Query_TranslateExA(const char* query, const char* options, char* buffer, uint32_t size,
                                         int32_t selected);
// Does the same as Query_TranslateA, but treats a query without a prefix as a question in plain language.
ZRCTRL_EXPORT int32_t Query_TranslateNaturalA(const char* query, uint32_t maxHits, char* buffer,
                                              uint32_t size, int32_t selected);
// Copies the query to the buffer as the user typed it. Translated queries contain the typed text as a
// comment. If `serverText` has no such comment, or if the typed query is too long for the buffer, the result
// is an empty string.
ZRCTRL_EXPORT void Query_UnTranslateA(const char* serverText, char* buffer, uint32_t size);

// These functions convert a query to the format in which links and templates store it, and back. A stored
// query can contain zero bytes, so `*size` receives its length. If items in `infobase`, which can be null,
// were renamed after the query was stored, the result contains their new names. `isOlderForm` must be nonzero
// for queries that were stored by version 3.1.
ZRCTRL_EXPORT int32_t Query_EncodeA(tagTAV* infobase, const char* query, char* buffer, uint32_t* size);
ZRCTRL_EXPORT int32_t Query_DecodeA(tagTAV* infobase, const char* stored, uint32_t length, char* buffer,
                                    uint32_t size, int32_t isOlderForm);
// Converts a query from version 3.1 to the current syntax. Returns the codes from
// query/conversion/legacy_query_syntax_converter.h, and 41 if the buffer is too small.
ZRCTRL_EXPORT int32_t Query_Translate31To4A(tagTAV* infobase, const char* query, char* buffer, uint32_t size);

// Explains why a binder's query was incorrect or found nothing. The buffer receives the engine's error
// message, or else the first name in the query that doesn't exist in the infobase. If neither is the reason,
// the buffer receives an empty string.
ZRCTRL_EXPORT int32_t Query_FindFaultA(tagTAVBINDER* binder, char* buffer, uint32_t size);

// --- Dialogs. They return 0 if the user has accepted them, ZRCTRL_CANCELLED, or an error code ---

// The queries that users have accepted in the dialogs, with the settings of all controls. The buttons
// Previous and Next show them again. `QueryHistory_Create` returns null if there isn't enough memory.
struct tagQUERYHISTORY;
ZRCTRL_EXPORT tagQUERYHISTORY* QueryHistory_Create();
ZRCTRL_EXPORT void QueryHistory_Destroy(tagQUERYHISTORY* history);

// Controls that are only displayed if their flag is set.
enum : uint32_t {
  QUERYDLG_APPLY_TO_ALL = 1,
  QUERYDLG_CHECKED_BRANCHES = 2,
  QUERYDLG_HITS_ONLY = 4,
};
inline constexpr uint32_t QUERYDLG_PATH_SIZE = 512;

// Parameters of a dialog. They are only changed if the user accepts the dialog, except for the width and
// height.
struct tagQUERYDLGA {
  uint32_t size = sizeof(tagQUERYDLGA);
  // When the user accepts the dialog, the new query becomes the query of this binder. Link dialogs don't need
  // a binder.
  tagTAVBINDER* binder = nullptr;
  tagQUERYHISTORY* history = nullptr;
  // Component for the query, or null for the default. A prefix in the query takes precedence, except in
  // dialogs for plain language.
  const char* component = nullptr;
  const desk::Font* font = nullptr;  // for fields, word list and map
  uint32_t maxHits = 0;              // for a question in plain language
  uint32_t flags = 0;                // QUERYDLG_
  // In and out. The result has no prefix, unless it comes from a template whose query has one.
  char* query = nullptr;
  uint32_t querySize = 0;
  uint32_t queryLength = 0;     // out; in link dialogs, in and out
  int32_t checkedBranches = 0;  // in and out
  int32_t hitsOnly = 0;         // in and out
  int32_t applyToAll = 0;       // out: whether the button Apply To All was clicked
  tagTAVID infobaseId{};        // out: infobase that was searched
  // In and out: the path of the infobase to search, or an empty string for the infobase that contains the
  // link. If this pointer isn't null, `query` is in the format in which links store it.
  char* infobasePath = nullptr;
  int32_t width = 0, height = 0;  // in and out; 0 selects the size that the controls need
};

// The functions without "Ex" hide the controls for `checkedBranches`, `applyToAll` and `hitsOnly` if these
// pointers are null. `dialogSize` can also be null.
ZRCTRL_EXPORT int32_t Query_DialogExA(ZWND parent, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query,
                                    uint32_t size, int32_t* checkedBranches, int32_t* applyToAll,
                                    ZSIZE* dialogSize);

// Dialog for a link in `infobase`, which may lead to another infobase. If that infobase can't be opened, an
// error message is displayed, and the function returns ZRCTRL_CANCELLED.
ZRCTRL_EXPORT int32_t Query_LinkDialogExA(ZWND parent, tagTAV* infobase, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_LinkDialogA(ZWND parent, tagTAV* infobase, tagQUERYHISTORY* history,
                                        tagTAVID* infobaseId, char* infobasePath, char* query,
                                        uint32_t* length, uint32_t size, int32_t* hitsOnly);

// Shows the template with this name, which is an object of the class "Query Template" in the binder's
// infobase.
ZRCTRL_EXPORT int32_t Query_TemplateExA(ZWND parent, const char* name, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_TemplateA(ZWND parent, tagTAVBINDER* binder, const char* name,
                                      tagQUERYHISTORY* history, char* query, uint32_t size,
                                      int32_t* checkedBranches, int32_t* applyToAll);

ZRCTRL_EXPORT int32_t NaturalQuery_DialogExA(ZWND parent, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t NaturalQuery_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history,
                                           char* query, uint32_t size, int32_t* checkedBranches,
                                           uint32_t maxHits);

// Sets whether a dialog without a query starts with the last query from its history. Returns the new setting.
ZRCTRL_EXPORT int32_t QueryDlg_SetShowPreviousQuery(int32_t show);
ZRCTRL_EXPORT int32_t QueryDlg_GetShowPreviousQuery();

// The only notification: the user wants help for this kind of dialog. For a template, `text` is the query
// that finds its help text.
inline constexpr uint32_t QUERYDLG_EVENT_HELP = 1;
enum : uint32_t { QUERYDLG_QUERY = 0, QUERYDLG_NATURAL = 1, QUERYDLG_LINK = 2, QUERYDLG_TEMPLATE = 3 };
using QUERYDLGEVENTPROC = int32_t (*)(void* user, uint32_t event, uint32_t kind, const char* text);
ZRCTRL_EXPORT int32_t QueryDlg_SetEventHandler(QUERYDLGEVENTPROC proc, void* user);
ZRCTRL_EXPORT void QueryDlg_GetEventHandler(QUERYDLGEVENTPROC* proc, void** user);

// --- The query map, which shows each term with its hits, and operators to the right of their operands ---

inline constexpr char kQueryMapClass[] = "Brixa QueryMap";

// Receives one node of the map. `kind` is a QUERYMAP_ constant. An operator comes after its operands, and
// `children` is the number of these operands. Returns 0 to stop.
using QUERYMAPNODEPROC = int32_t (*)(void* context, uint32_t kind, uint32_t children, const char* text);
// Creates the map of a query in server syntax by passing its nodes, with the texts to display, to `node`.
// Returns 0 after a failure.
using QUERYMAPCREATEPROC = int32_t (*)(void* user, const char* query, QUERYMAPNODEPROC node, void* context);

// Shows the map of the binder's query. It is created when the window is next painted, and again after the
// query has changed. Null clears the map. `QueryMap_SetBinder` and `QueryMap_SetCreateProcA` return nonzero
// if they succeed.
ZRCTRL_EXPORT int32_t QueryMap_SetBinder(ZWND map, tagTAVBINDER* binder);
ZRCTRL_EXPORT tagTAVBINDER* QueryMap_GetBinder(ZWND map);
// Sets the function that creates the map. If `proc` is null, the map is read from the binder.
ZRCTRL_EXPORT int32_t QueryMap_SetCreateProcA(ZWND map, QUERYMAPCREATEPROC proc, void* user);
ZRCTRL_EXPORT QUERYMAPCREATEPROC QueryMap_GetCreateProcA(ZWND map);
// Returns 1 if `map` is an existing query map, otherwise 0.
ZRCTRL_EXPORT int32_t QueryMap_Validate(ZWND map);
// Does nothing.
ZRCTRL_EXPORT void QueryMap_Dump(ZWND map);

// `QueryMapGetCallback` is the QUERYMAPNODEPROC of the map window. It stores the nodes that it receives.
// `QueryMapCreateMap` is a QUERYMAPCREATEPROC for queries that users type in a dialog. Its first parameter is
// the dialog's query component.
ZRCTRL_EXPORT int32_t QueryMapGetCallback(void* context, uint32_t kind, uint32_t children, const char* text);
ZRCTRL_EXPORT int32_t QueryMapCreateMap(void* component, const char* query, QUERYMAPNODEPROC node,
                                        void* context);
