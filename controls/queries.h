// Queries: their translation and storage, the dialogs in which they are asked, and the window that maps one.
// See controls/zrctrl.h for what all functions have in common.
//
// A query may begin with "[CQC:name]", which names the component that understands it (query/component.h). A
// buffer's size counts the zero byte.
#pragma once

#include "controls/zrctrl.h"
#include "query/component.h"

namespace desk {
class Font;
}

// --- Texts. Beside 0 they answer QUERY_FAILED, and QUERY_BUFFER_TOO_SMALL with an empty buffer ---

inline constexpr int32_t QUERY_PREFIX_TOO_LONG = 20;

// Gives the name of the component, the advanced one without a prefix, and the query behind the prefix. `name`
// may be null; QUERY_PREFIX_TOO_LONG when it was cut.
ZRCTRL_EXPORT int32_t Query_StripQuerySyntaxA(const char* query, char* name, uint32_t size,
                                              const char** rest);
// Puts the prefix before a query of `*length` bytes, its zero among them, and adds to that length. With
// QUERY_PREFIX_TOO_LONG nothing has changed.
ZRCTRL_EXPORT int32_t Query_InsertQuerySyntaxA(char* query, uint32_t* length, uint32_t capacity,
                                               const char* name);

// The server text of a typed query; with `selected` it looks in the checked branches alone. A faulty query
// gives QUERY_FAILED, its message as the library's error text, and a server text that answers what stands
// before the fault. Without its component a query is passed on unchanged.
ZRCTRL_EXPORT int32_t Query_TranslateA(const char* query, char* buffer, uint32_t size, int32_t selected);
ZRCTRL_EXPORT int32_t Query_TranslateExA(const char* query, const char* options, char* buffer, uint32_t size,
                                         int32_t selected);
// The same, where a query without a prefix is a question in plain words.
ZRCTRL_EXPORT int32_t Query_TranslateNaturalA(const char* query, uint32_t maxHits, char* buffer,
                                              uint32_t size, int32_t selected);
// The typed text of a server text; empty when it does not say, or does not fit.
ZRCTRL_EXPORT void Query_UnTranslateA(const char* serverText, char* buffer, uint32_t size);

// The bytes that links and templates store, among which are zeros; `*size` becomes their number. Items of the
// infobase, which may be null, come back under the names that they have by then.
ZRCTRL_EXPORT int32_t Query_EncodeA(tagTAV* infobase, const char* query, char* buffer, uint32_t* size);
ZRCTRL_EXPORT int32_t Query_DecodeA(tagTAV* infobase, const char* stored, uint32_t length, char* buffer,
                                    uint32_t size, int32_t isOlderForm);
// A query of version 3.1 in the current syntax. It answers with the codes of
// query/binding/version31_syntax.h, and with 41 when the buffer is too small.
ZRCTRL_EXPORT int32_t Query_Translate31To4A(tagTAV* infobase, const char* query, char* buffer, uint32_t size);

// What is wrong with the query that a binder has answered: the engine's message, or else the first name that
// the infobase does not have, when nothing was found. Empty when neither is so.
ZRCTRL_EXPORT int32_t Query_FindFaultA(tagTAVBINDER* binder, char* buffer, uint32_t size);

// --- Dialogs. They answer 0 when accepted, ZRCTRL_CANCELLED, or the code of a failure ---

// What the controls held each time a dialog was accepted, for Previous and Next. Null when memory is short.
struct tagQUERYHISTORY;
ZRCTRL_EXPORT tagQUERYHISTORY* QueryHistory_Create();
ZRCTRL_EXPORT void QueryHistory_Destroy(tagQUERYHISTORY* history);

// The controls that a dialog shows.
enum : uint32_t {
  QUERYDLG_APPLY_TO_ALL = 1,
  QUERYDLG_CHECKED_BRANCHES = 2,
  QUERYDLG_HITS_ONLY = 4,
};
inline constexpr uint32_t QUERYDLG_PATH_SIZE = 512;

// Only an accepted dialog changes it, but for its width and height.
struct tagQUERYDLGA {
  uint32_t size = sizeof(tagQUERYDLGA);
  tagTAVBINDER* binder =
      nullptr;  // has the query after acceptance, else its former one; a link dialog needs none
  tagQUERYHISTORY* history = nullptr;
  const char* component = nullptr;   // null: the usual one. A prefix wins, but not for plain words
  const desk::Font* font = nullptr;  // of fields, word list and map
  uint32_t maxHits = 0;              // of a question in plain words
  uint32_t flags = 0;                // QUERYDLG_
  char* query = nullptr;  // in and out. It comes back without a prefix, unless a template has its own
  uint32_t querySize = 0;
  uint32_t queryLength = 0;      // out, and for a link in
  int32_t checkedBranches = 0;   // in and out
  int32_t hitsOnly = 0;          // in and out
  int32_t applyToAll = 0;        // out: that button was pressed
  tagTAVID infobaseId{};         // out: the infobase that was searched
  char* infobasePath = nullptr;  // in and out, empty for this infobase. With it `query` holds the stored form
  int32_t width = 0, height = 0;  // in and out; 0: as the controls need
};

// In the short forms a null pointer hides its control. `dialogSize` may be null too.
ZRCTRL_EXPORT int32_t Query_DialogExA(ZWND parent, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query,
                                    uint32_t size, int32_t* checkedBranches, int32_t* applyToAll,
                                    ZSIZE* dialogSize);

// For a link in `infobase`, which may lead into another. When that cannot be opened, the user is told and the
// answer is ZRCTRL_CANCELLED.
ZRCTRL_EXPORT int32_t Query_LinkDialogExA(ZWND parent, tagTAV* infobase, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_LinkDialogA(ZWND parent, tagTAV* infobase, tagQUERYHISTORY* history,
                                        tagTAVID* infobaseId, char* infobasePath, char* query,
                                        uint32_t* length, uint32_t size, int32_t* hitsOnly);

// Runs the object of the class "Query Template" with this name in the binder's infobase.
ZRCTRL_EXPORT int32_t Query_TemplateExA(ZWND parent, const char* name, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t Query_TemplateA(ZWND parent, tagTAVBINDER* binder, const char* name,
                                      tagQUERYHISTORY* history, char* query, uint32_t size,
                                      int32_t* checkedBranches, int32_t* applyToAll);

ZRCTRL_EXPORT int32_t NaturalQuery_DialogExA(ZWND parent, tagQUERYDLGA* dialog);
ZRCTRL_EXPORT int32_t NaturalQuery_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history,
                                           char* query, uint32_t size, int32_t* checkedBranches,
                                           uint32_t maxHits);

// Whether a dialog without a query starts with the last one of its history. Both return the setting.
ZRCTRL_EXPORT int32_t QueryDlg_SetShowPreviousQuery(int32_t show);
ZRCTRL_EXPORT int32_t QueryDlg_GetShowPreviousQuery();

// The one event: the user wants help on a dialog of this kind. A template brings its help query as `text`.
inline constexpr uint32_t QUERYDLG_EVENT_HELP = 1;
enum : uint32_t { QUERYDLG_QUERY = 0, QUERYDLG_NATURAL = 1, QUERYDLG_LINK = 2, QUERYDLG_TEMPLATE = 3 };
using QUERYDLGEVENTPROC = int32_t (*)(void* user, uint32_t event, uint32_t kind, const char* text);
ZRCTRL_EXPORT int32_t QueryDlg_SetEventHandler(QUERYDLGEVENTPROC proc, void* user);
ZRCTRL_EXPORT void QueryDlg_GetEventHandler(QUERYDLGEVENTPROC* proc, void** user);

// --- The query map: each term with its hits, and each operator to the right of what it joins ---

inline constexpr char kQueryMapClass[] = "Brixa QueryMap";

// Takes a node (QUERYMAP_); an operator comes after its `children`. 0 stops.
using QUERYMAPNODEPROC = int32_t (*)(void* context, uint32_t kind, uint32_t children, const char* text);
// Gives `node` the map of a server text, with the texts to show. 0 is a failure.
using QUERYMAPCREATEPROC = int32_t (*)(void* user, const char* query, QUERYMAPNODEPROC node, void* context);

// The map is read when it is next painted, and again once the binder has another query. Null empties it. Both
// setters return nonzero.
ZRCTRL_EXPORT int32_t QueryMap_SetBinder(ZWND map, tagTAVBINDER* binder);
ZRCTRL_EXPORT tagTAVBINDER* QueryMap_GetBinder(ZWND map);
// Null: the binder's own map.
ZRCTRL_EXPORT int32_t QueryMap_SetCreateProcA(ZWND map, QUERYMAPCREATEPROC proc, void* user);
ZRCTRL_EXPORT QUERYMAPCREATEPROC QueryMap_GetCreateProcA(ZWND map);
// 1 for a live map.
ZRCTRL_EXPORT int32_t QueryMap_Validate(ZWND map);
// Does nothing.
ZRCTRL_EXPORT void QueryMap_Dump(ZWND map);

// The window's own QUERYMAPNODEPROC, and the QUERYMAPCREATEPROC of the dialogs, whose user value is their
// component.
ZRCTRL_EXPORT int32_t QueryMapGetCallback(void* context, uint32_t kind, uint32_t children, const char* text);
ZRCTRL_EXPORT int32_t QueryMapCreateMap(void* component, const char* query, QUERYMAPNODEPROC node,
                                        void* context);
