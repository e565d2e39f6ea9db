/* The interface for extensions of the reader. An extension is a library that exports `KxExtensionProc`, which
   the reader calls to report events. The reader passes a `KxMsgProc` to the extension, through which the
   extension sends its requests. All calls are made in the reader's main thread. Strings are encoded in
   Windows-1252.

   To install an extension, build it into the folder that contains desk.so. The name of its file must be in
   lowercase:

      lib=/usr/local/lib/brixa
      g++ -std=c++20 -shared -fPIC -I/usr/local/include/brixa book_title.cpp $lib/desk.so $lib/tavmgr4.so
          -o $lib/booktitle.so

   Then add a line with any name and the file to settings/machine.txt in this folder:

      Software/Brixa/4/Brevio/Extensions/Book_Title = booktitle.so

   The reader loads the extension the next time it starts. examples/book_title.cpp shows how to create a
   control for a toolbar and a page for the Options dialog. The functions for windows are declared in
   platform/desk/window.h, and those for the controls that display an infobase in controls/document.h.

   Use the `Kx_` functions at the end of this file instead of calling the `KxMsgProc` directly. It has a
   variable argument list, in which a plain 0 isn't passed as a pointer. If a request is for a window that
   isn't an open view, the result is null or 0 for requests that return a window, a handle or a flag, and -1
   for others. */
#ifndef UIKIT_EXTENSION_KX_H
#define UIKIT_EXTENSION_KX_H

#include "manager/tav.h"
#include "uikit/extension/command.h"

#ifdef __cplusplus
extern "C" {
#endif

#define KX_EXPORT __attribute__((visibility("default")))

/* Every argument must be an `intptr_t`. Returns -1 if the request is unknown. */
typedef intptr_t (*KxMsgProc)(int32_t request, ...);
typedef intptr_t (*KxEntryProc)(uintptr_t instance, int32_t code, uintptr_t first, uintptr_t second);
KX_EXPORT intptr_t KxExtensionProc(uintptr_t instance, int32_t code, uintptr_t first, uintptr_t second);

/* ---- Events that the reader reports, with the two arguments of each event ---- */

enum {
  KX_START = 1, /* args: uintptr_t* that receives the instance value, KxMsgProc; return KX_STOP if the
                   extension can't start */
  KX_END = 2,
  KX_EVENT = 3,         /* args: view (null if there is none and the reader is idle), KX_EVENT_ value */
  KX_PANE_CONTROL = 4,  /* args: parent window, ID of the tab (low word) and number of the pane (high word);
                           return the window for this pane */
  KX_LINK = 5,          /* args: view, const tagTAVLINKA*; return KX_HANDLED if the extension has followed the
                           link, or KX_STOP */
  KX_PRE_TAB = 7,       /* args: view, new tab; return KX_VETO to stay in the current tab */
  KX_POST_TAB = 8,      /* args: view, new tab */
  KX_FOCUS = 9,         /* args: the view that loses the focus, the view that gets it */
  KX_PRE_QUERY = 10,    /* args: view, tagKXQUERY*; return KX_VETO to cancel the query, or KX_CHANGED after
                           changing the record */
  KX_POST_QUERY = 12,   /* args: view, tagKXQUERY* */
  KX_PRE_OPEN = 14,     /* arg: locator */
  KX_POST_OPEN = 16,    /* args: locator, view */
  KX_PRE_CLOSE = 18,    /* args: view, nonzero if its window remains open */
  KX_POST_CLOSE = 20,   /* args: as for KX_PRE_CLOSE */
  KX_PRE_LINK = 22,     /* args: view, const tagTAVLINKA*; return KX_VETO to cancel the link, which then
                           counts as followed, or KX_STOP */
  KX_POST_LINK = 24,    /* args: as for KX_PRE_LINK */
  KX_PRE_CONTROL = 26,  /* args: view, the control that becomes active */
  KX_POST_CONTROL = 27, /* args: as for KX_PRE_CONTROL */
  KX_FRAME_LOADED = 28  /* args: frame window, command line; not sent if the reader starts with an infobase */
};
enum { KX_EVENT_OPEN = 1, KX_EVENT_CLOSE = 2, KX_EVENT_QUERY = 3, KX_EVENT_IDLE = 4 };
/* Return values of extensions; 0 has no special meaning. If an extension returns KX_STOP for a link, the
   remaining extensions aren't notified and the reader follows the link itself. */
enum { KX_STOP = -1, KX_HANDLED = 2, KX_CHANGED = 3, KX_VETO = 4 };

/* ---- Records ---- */

typedef struct tagKXQUERY {
  uint32_t size;
  char* text; /* for KX_PRE_QUERY: the extension may write up to KX_QUERY_SIZE bytes here, or set a pointer to
                 its own text */
  int32_t natural;
  int32_t checkedBranches;
} tagKXQUERY;
enum { KX_QUERY_SIZE = 4096 };

typedef struct tagKXHISTORYNODEA tagKXHISTORYNODEA;
struct tagKXHISTORYNODEA {
  uint32_t size;
  void (*pfnFree)(tagKXHISTORYNODEA* node);
  int32_t (*pfnDo)(tagKXHISTORYNODEA* node); /* shows this position again; returns 0 or -1 */
  const char* description;                   /* type, target and title, each ending with a zero byte */
};

typedef struct tagKXBACKTRACKNODE tagKXBACKTRACKNODE;
struct tagKXBACKTRACKNODE {
  uint32_t size;
  void (*pfnFree)(tagKXBACKTRACKNODE* node);
  int32_t (*pfnGoForward)(tagKXBACKTRACKNODE* node); /* either function may be null; they return 0 if the view
                                                        has moved */
  int32_t (*pfnGoBack)(tagKXBACKTRACKNODE* node);
};

/* An additional page for the Options dialog. Its procedure receives the messages that are described in
   platform/desk/property_sheet.h. The `lparam` of WM_INITDIALOG points to a copy of this record. */
typedef struct tagKXOPTIONSPAGE {
  uint32_t size;
  void* module;
  uint32_t dialog;
  const char* title; /* null to use the dialog's caption */
  intptr_t (*procedure)(ZWND page, uint32_t message, uintptr_t wparam, intptr_t lparam);
  uintptr_t user;
} tagKXOPTIONSPAGE;

typedef struct tagKXRECT {
  int32_t left, top, right, bottom;
} tagKXRECT;

/* Records for reading and changing settings. The first member of each record is reserved for the caller. */
typedef struct tagKXFRAMESETTINGS {
  uint32_t size;
  int32_t recentFiles, queryDialogHeight, queryDialogWidth, recycleView, shortCuts, statusBar, toolTips,
      welcome;
  char webBrowser[128];
  char infobaseDirectory[260];
} tagKXFRAMESETTINGS;

typedef struct tagKXVIEWSETTINGS {
  uint32_t size;
  int32_t tabStyle, tabs, zoom, units, showCurrentQuery, viewAfterQuery, shadowCaption, autoOpenPopups;
  char fontFace[128];
  int32_t fontSize;
} tagKXVIEWSETTINGS;

typedef struct tagKXDOCUMENTSETTINGS {
  uint32_t size;
  int32_t ruler, verticalBar, horizontalBar, syncToContents, singleClickLinks, hiddenText, codes, undoLevels;
} tagKXDOCUMENTSETTINGS;

typedef struct tagKXCONTENTSSETTINGS {
  uint32_t size;
  int32_t verticalBar, horizontalBar, syncToDocument, expandableBranches, checkedBranches, headingsWithHits,
      queryResults, singleClickExpand, kwic, imageID;
} tagKXCONTENTSSETTINGS;

typedef struct tagKXHITLISTSETTINGS {
  uint32_t size;
  int32_t verticalBar, header, kwic, rankDisplay;
} tagKXHITLISTSETTINGS;

typedef struct tagKXOBJECTSETTINGS {
  uint32_t size;
  int32_t verticalBar, horizontalBar, fitToWindow, zoom;
} tagKXOBJECTSETTINGS;

struct tagDOCUMENTPRINTOPTIONS; /* declared in controls/document.h */

/* ---- Requests from extensions: arguments and results. The result is 0 unless stated otherwise. ---- */

enum {
  KXM_GET_SESSION = 1,
  KXM_GET_VERSION = 2,         /* args: int32_t* major, int32_t* minor */
  KXM_GET_COMMAND_ID = 3,      /* arg: name; returns 0 if there is no such command */
  KXM_GET_COMMAND_NAME = 5,    /* arg: ID; returns null if there is no such command */
  KXM_GET_COMMAND_INFO = 7,    /* args: ID, const tagZRCMDINFOA** or null, void** module or null; returns 0 or
                                  1 */
  KXM_REGISTER_COMMAND = 9,    /* args: tagZRCMDINFOA*, module; returns the ID or -1 */
  KXM_UNREGISTER_COMMAND = 11, /* arg: ID */
  KXM_CREATE = 12,             /* args: path, tagTAVCREATEOPTIONSA*, nonzero to index popups, nonzero to index
                                  notes; returns the view */
  KXM_OPEN = 14,               /* args: view, locator, tagTAVOPENOPTIONSA*, int32_t* result, nonzero to open
                                  it in that view; returns 0 or 1 if it is opened in that view, otherwise the
                                  new view */
  KXM_QUERY = 16,              /* args: view, text, nonzero for a natural-language question; returns 0 or 1 */
  KXM_CLEAR_QUERY = 18,        /* arg: view; returns 0 or 1 */
  KXM_CLOSE = 19,              /* args: view, nonzero to keep its window open; returns 0 or 1 */
  KXM_CAN_CLOSE = 20,          /* arg: view; returns 0 or 1 */
  KXM_GET_FRAME = 21,
  KXM_GET_ACTIVE_VIEW = 22,
  KXM_ENUM_VIEWS = 23,         /* args: KxViewProc, user value; returns 0 if the callback has stopped the
                                  enumeration, otherwise 1 */
  KXM_GET_INFOBASE = 24,       /* arg: view */
  KXM_GET_CONTROL = 25,        /* args: view, KX_CONTROL_ value */
  KXM_GET_ACTIVE_CONTROL = 26, /* arg: view */
  KXM_SET_ACTIVE_CONTROL = 27, /* args: view, tab, control; returns 0 or 1 */
  KXM_ACTIVATE_CONTROL = 28,   /* args: view, control; returns 0 or 1 */
  KXM_IS_CONTROL_VISIBLE = 29, /* args: view, tab, control */
  KXM_FIND_TAB = 30,           /* args: view, ID of the tab; returns the index of the tab or -1 */
  KXM_GET_TAB = 31,            /* arg: view */
  KXM_SET_TAB = 32,            /* args: view, index */
  KXM_GET_PRINT_OPTIONS = 33,  /* args: view, tagDOCUMENTPRINTOPTIONS* */
  KXM_SET_PRINT_OPTIONS = 34,
  KXM_GET_MARGINS = 35, /* args: view, tagKXRECT* in twips */
  KXM_SET_MARGINS = 36,
  /* Arguments of the requests from here to KXM_SET_ZOOM: view, new value. */
  KXM_SET_SYNC_DOCUMENT = 37,
  KXM_SET_SYNC_CONTENTS = 38,
  KXM_SET_SINGLE_CLICK_LINKS = 39,
  KXM_SET_OBJECT_FIT = 40,
  KXM_SET_SINGLE_CLICK_EXPAND = 41,
  KXM_SET_CONTENTS_KWIC = 42,
  KXM_SET_HITLIST_KWIC = 43,
  KXM_SET_OBJECT_ZOOM = 44,
  KXM_SET_ZOOM = 45,
  KXM_SHOW_TABS = 46, /* args: view, nonzero to show the tabs, style */
  KXM_SHOW_RULER = 47,
  KXM_SHOW_CODES = 48,
  KXM_SHOW_HIDDEN = 49,
  KXM_SHOW_SCROLL_BAR = 50, /* args: view, control, nonzero for the vertical scroll bar, nonzero to show it */
  KXM_SHOW_HITLIST_HEADER = 51,
  KXM_SHOW_HEADINGS_WITH_HITS = 52,
  KXM_SHOW_EXPANDABLE_BRANCHES = 53,
  KXM_SHOW_QUERY_RESULTS = 54,
  KXM_VIEW_RECORDS = 55, /* args: view, mode; returns 0 or 1 */
  KXM_GET_POPUP = 56,
  KXM_GET_POPUP_DOCUMENT = 57, /* arg: popup */
  KXM_CLOSE_POPUPS = 58,       /* arg: view; returns 0 or 1 */
  KXM_FOLLOW_LINK = 59,        /* args: view, tagTAVLINKA*, tagKXRECT* or null, nonzero for a note; returns 0
                                  or 1 */
  KXM_IS_WRITEABLE = 61,       /* arg: view */
  KXM_ADD_HISTORY = 62,        /* args: view, tagKXHISTORYNODEA*; returns 0 or 1 */
  KXM_ADD_BACKTRACK = 64,      /* args: view, tagKXBACKTRACKNODE*; returns 0 or 1 */
  KXM_GET_ERROR = 65,
  KXM_SET_ERROR = 67, /* arg: text */
  KXM_GET_COMMAND_LINE = 69,
  KXM_GET_LOCALE = 71,
  KXM_SET_RANK_DISPLAY = 72,  /* args: view, value */
  KXM_GET_OPTIONS_PAGES = 73, /* arg: uint32_t* that receives the mask */
  KXM_SET_OPTIONS_PAGES = 74, /* arg: mask */
  KXM_GET_CUSTOMIZE_PAGES = 75,
  KXM_SET_CUSTOMIZE_PAGES = 76,
  KXM_ADD_OPTIONS_PAGE = 77,   /* arg: tagKXOPTIONSPAGE*; returns -1 if the main window doesn't exist yet */
  KXM_QUERY_EX = 78,           /* args: view, tagKXQUERY*; returns -1 if the query wasn't run */
  KXM_GET_FRAME_SETTINGS = 80, /* arg: the record with the settings */
  KXM_SET_FRAME_SETTINGS = 82,
  KXM_GET_VIEW_SETTINGS = 84, /* args: view, the record with the settings */
  KXM_SET_VIEW_SETTINGS = 86,
  KXM_GET_DOCUMENT_SETTINGS = 88,
  KXM_SET_DOCUMENT_SETTINGS = 89,
  KXM_GET_CONTENTS_SETTINGS = 90,
  KXM_SET_CONTENTS_SETTINGS = 91,
  KXM_GET_HITLIST_SETTINGS = 92,
  KXM_SET_HITLIST_SETTINGS = 93,
  KXM_GET_OBJECT_SETTINGS = 94,
  KXM_SET_OBJECT_SETTINGS = 95,
  KXM_SAVE_VIEW_SETTINGS = 96,  /* arg: nonzero if the tabs and menus of the views are to be saved when the
                                   reader exits */
  KXM_GET_QUERY_COMPONENT = 97, /* args: KX_COMPONENT_ value, buffer of TAV_NAME_SIZE bytes; returns -1 if
                                   there is none */
  KXM_SET_QUERY_COMPONENT = 99, /* args: KX_COMPONENT_ value, name */
  KXM_SET_STATUS_TEXT = 101     /* args: view, text or null */
};
enum {
  KX_CONTROL_DOCUMENT,
  KX_CONTROL_CONTENTS,
  KX_CONTROL_REFERENCE,
  KX_CONTROL_HITLIST,
  KX_CONTROL_OBJECT
};
enum { KX_COMPONENT_ADVANCED = 1, KX_COMPONENT_NATURAL = 2 };
typedef int32_t (*KxViewProc)(ZWND view, uintptr_t user);

/* ---- Typed functions for the requests ---- */

#define KX_WORD(value) ((intptr_t)(value))
#define KX_REQUEST(Result, name, code, parameters, ...) \
  static inline Result name parameters {                \
    return (Result)reader(code, __VA_ARGS__);           \
  }
#define KX_REQUEST0(Result, name, code) KX_REQUEST(Result, name, code, (KxMsgProc reader), KX_WORD(0))
#define KX_REQUEST1(Result, name, code, A) KX_REQUEST(Result, name, code, (KxMsgProc reader, A a), KX_WORD(a))
#define KX_REQUEST2(Result, name, code, A, B) \
  KX_REQUEST(Result, name, code, (KxMsgProc reader, A a, B b), KX_WORD(a), KX_WORD(b))
#define KX_REQUEST3(Result, name, code, A, B, C) \
  KX_REQUEST(Result, name, code, (KxMsgProc reader, A a, B b, C c), KX_WORD(a), KX_WORD(b), KX_WORD(c))
#define KX_REQUEST4(Result, name, code, A, B, C, D)                                                          \
  KX_REQUEST(Result, name, code, (KxMsgProc reader, A a, B b, C c, D d), KX_WORD(a), KX_WORD(b), KX_WORD(c), \
             KX_WORD(d))

/* clang-format off */
KX_REQUEST0(tagTAVSESSION*, Kx_GetSession, KXM_GET_SESSION)
KX_REQUEST2(int32_t, Kx_GetVersion, KXM_GET_VERSION, int32_t*, int32_t*)
KX_REQUEST1(uint32_t, Kx_GetCommandID, KXM_GET_COMMAND_ID, const char*)
KX_REQUEST1(const char*, Kx_GetCommandName, KXM_GET_COMMAND_NAME, uint32_t)
KX_REQUEST3(int32_t, Kx_GetCommandInfo, KXM_GET_COMMAND_INFO, uint32_t, const tagZRCMDINFOA**, void**)
KX_REQUEST2(int32_t, Kx_RegisterCommand, KXM_REGISTER_COMMAND, tagZRCMDINFOA*, void*)
KX_REQUEST1(int32_t, Kx_UnregisterCommand, KXM_UNREGISTER_COMMAND, uint32_t)
KX_REQUEST4(ZWND, Kx_Create, KXM_CREATE, const char*, const tagTAVCREATEOPTIONSA*, int32_t, int32_t)
KX_REQUEST(ZWND, Kx_Open, KXM_OPEN,
           (KxMsgProc reader, const char* locator, tagTAVOPENOPTIONSA* options, int32_t* result),
           KX_WORD(0), KX_WORD(locator), KX_WORD(options), KX_WORD(result), KX_WORD(0))
KX_REQUEST(int32_t, Kx_OpenInto, KXM_OPEN,
           (KxMsgProc reader, ZWND view, const char* locator, tagTAVOPENOPTIONSA* options, int32_t* result),
           KX_WORD(view), KX_WORD(locator), KX_WORD(options), KX_WORD(result), KX_WORD(1))
KX_REQUEST3(int32_t, Kx_Query, KXM_QUERY, ZWND, const char*, int32_t)
KX_REQUEST2(int32_t, Kx_QueryEx, KXM_QUERY_EX, ZWND, const tagKXQUERY*)
KX_REQUEST1(int32_t, Kx_ClearQuery, KXM_CLEAR_QUERY, ZWND)
KX_REQUEST2(int32_t, Kx_Close, KXM_CLOSE, ZWND, int32_t)
KX_REQUEST1(int32_t, Kx_CanClose, KXM_CAN_CLOSE, ZWND)
KX_REQUEST0(ZWND, Kx_GetFrame, KXM_GET_FRAME)
KX_REQUEST0(ZWND, Kx_GetActiveView, KXM_GET_ACTIVE_VIEW)
KX_REQUEST2(int32_t, Kx_EnumViews, KXM_ENUM_VIEWS, KxViewProc, uintptr_t)
KX_REQUEST1(tagTAV*, Kx_GetInfobase, KXM_GET_INFOBASE, ZWND)
KX_REQUEST2(ZWND, Kx_GetControl, KXM_GET_CONTROL, ZWND, int32_t)
KX_REQUEST1(ZWND, Kx_GetActiveControl, KXM_GET_ACTIVE_CONTROL, ZWND)
KX_REQUEST3(int32_t, Kx_SetActiveControl, KXM_SET_ACTIVE_CONTROL, ZWND, int32_t, ZWND)
KX_REQUEST2(int32_t, Kx_ActivateControl, KXM_ACTIVATE_CONTROL, ZWND, ZWND)
KX_REQUEST3(int32_t, Kx_IsControlVisible, KXM_IS_CONTROL_VISIBLE, ZWND, int32_t, ZWND)
KX_REQUEST2(int32_t, Kx_FindTab, KXM_FIND_TAB, ZWND, int32_t)
KX_REQUEST1(int32_t, Kx_GetTab, KXM_GET_TAB, ZWND)
KX_REQUEST2(int32_t, Kx_GetPrintOptions, KXM_GET_PRINT_OPTIONS, ZWND, struct tagDOCUMENTPRINTOPTIONS*)
KX_REQUEST2(int32_t, Kx_SetPrintOptions, KXM_SET_PRINT_OPTIONS, ZWND, const struct tagDOCUMENTPRINTOPTIONS*)
KX_REQUEST2(int32_t, Kx_GetMargins, KXM_GET_MARGINS, ZWND, tagKXRECT*)
KX_REQUEST2(int32_t, Kx_SetMargins, KXM_SET_MARGINS, ZWND, const tagKXRECT*)
/* For all requests whose arguments are a view and a value. */
KX_REQUEST(int32_t, Kx_SetValue, request, (KxMsgProc reader, int32_t request, ZWND view, int32_t value),
           KX_WORD(view), KX_WORD(value))
KX_REQUEST3(int32_t, Kx_ShowTabs, KXM_SHOW_TABS, ZWND, int32_t, int32_t)
KX_REQUEST4(int32_t, Kx_ShowScrollBar, KXM_SHOW_SCROLL_BAR, ZWND, ZWND, int32_t, int32_t)
KX_REQUEST0(ZWND, Kx_GetPopup, KXM_GET_POPUP)
KX_REQUEST1(ZWND, Kx_GetPopupDocument, KXM_GET_POPUP_DOCUMENT, ZWND)
KX_REQUEST1(int32_t, Kx_ClosePopups, KXM_CLOSE_POPUPS, ZWND)
KX_REQUEST4(int32_t, Kx_FollowLink, KXM_FOLLOW_LINK, ZWND, const tagTAVLINKA*, const tagKXRECT*, int32_t)
KX_REQUEST1(int32_t, Kx_IsWriteable, KXM_IS_WRITEABLE, ZWND)
KX_REQUEST2(int32_t, Kx_AddHistory, KXM_ADD_HISTORY, ZWND, tagKXHISTORYNODEA*)
KX_REQUEST2(int32_t, Kx_AddBackTrack, KXM_ADD_BACKTRACK, ZWND, tagKXBACKTRACKNODE*)
KX_REQUEST0(const char*, Kx_GetError, KXM_GET_ERROR)
KX_REQUEST1(int32_t, Kx_SetError, KXM_SET_ERROR, const char*)
KX_REQUEST0(const char*, Kx_GetCommandLine, KXM_GET_COMMAND_LINE)
KX_REQUEST0(uint32_t, Kx_GetLocale, KXM_GET_LOCALE)
KX_REQUEST1(int32_t, Kx_GetOptionsPages, KXM_GET_OPTIONS_PAGES, uint32_t*)
KX_REQUEST1(int32_t, Kx_SetOptionsPages, KXM_SET_OPTIONS_PAGES, uint32_t)
KX_REQUEST1(int32_t, Kx_GetCustomizePages, KXM_GET_CUSTOMIZE_PAGES, uint32_t*)
KX_REQUEST1(int32_t, Kx_SetCustomizePages, KXM_SET_CUSTOMIZE_PAGES, uint32_t)
KX_REQUEST1(int32_t, Kx_AddOptionsPage, KXM_ADD_OPTIONS_PAGE, const tagKXOPTIONSPAGE*)
KX_REQUEST1(int32_t, Kx_GetFrameSettings, KXM_GET_FRAME_SETTINGS, tagKXFRAMESETTINGS*)
KX_REQUEST1(int32_t, Kx_SetFrameSettings, KXM_SET_FRAME_SETTINGS, const tagKXFRAMESETTINGS*)
KX_REQUEST2(int32_t, Kx_GetViewSettings, KXM_GET_VIEW_SETTINGS, ZWND, tagKXVIEWSETTINGS*)
KX_REQUEST2(int32_t, Kx_SetViewSettings, KXM_SET_VIEW_SETTINGS, ZWND, const tagKXVIEWSETTINGS*)
KX_REQUEST2(int32_t, Kx_GetDocumentSettings, KXM_GET_DOCUMENT_SETTINGS, ZWND, tagKXDOCUMENTSETTINGS*)
KX_REQUEST2(int32_t, Kx_SetDocumentSettings, KXM_SET_DOCUMENT_SETTINGS, ZWND, const tagKXDOCUMENTSETTINGS*)
KX_REQUEST2(int32_t, Kx_GetContentsSettings, KXM_GET_CONTENTS_SETTINGS, ZWND, tagKXCONTENTSSETTINGS*)
KX_REQUEST2(int32_t, Kx_SetContentsSettings, KXM_SET_CONTENTS_SETTINGS, ZWND, const tagKXCONTENTSSETTINGS*)
KX_REQUEST2(int32_t, Kx_GetHitListSettings, KXM_GET_HITLIST_SETTINGS, ZWND, tagKXHITLISTSETTINGS*)
KX_REQUEST2(int32_t, Kx_SetHitListSettings, KXM_SET_HITLIST_SETTINGS, ZWND, const tagKXHITLISTSETTINGS*)
KX_REQUEST2(int32_t, Kx_GetObjectSettings, KXM_GET_OBJECT_SETTINGS, ZWND, tagKXOBJECTSETTINGS*)
KX_REQUEST2(int32_t, Kx_SetObjectSettings, KXM_SET_OBJECT_SETTINGS, ZWND, const tagKXOBJECTSETTINGS*)
KX_REQUEST1(int32_t, Kx_SaveViewSettings, KXM_SAVE_VIEW_SETTINGS, int32_t)
KX_REQUEST2(int32_t, Kx_GetQueryComponent, KXM_GET_QUERY_COMPONENT, int32_t, char*)
KX_REQUEST2(int32_t, Kx_SetQueryComponent, KXM_SET_QUERY_COMPONENT, int32_t, const char*)
KX_REQUEST2(int32_t, Kx_SetStatusText, KXM_SET_STATUS_TEXT, ZWND, const char*)
/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
