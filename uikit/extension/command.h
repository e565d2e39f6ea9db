/* A command: what a menu item, a toolbar button or a key starts. This is C, since extensions bring their own.
 */
#ifndef UIKIT_EXTENSION_COMMAND_H
#define UIKIT_EXTENSION_COMMAND_H

#include <stdint.h>

#ifdef __cplusplus
namespace desk {
struct WindowHandle;
}
typedef desk::WindowHandle* ZWND;
#else
typedef struct WindowHandle* ZWND;
#endif

typedef struct tagZRCMDINFOA tagZRCMDINFOA;
typedef struct tagCMDUI tagCMDUI;

/* How an update procedure marks the menu item or button that it is asked about. */
struct tagCMDUI {
  void (*Enable)(tagCMDUI* ui, int32_t enabled);
  void (*SetCheck)(tagCMDUI* ui, int32_t state); /* 0 off, 1 on, 2 mixed */
  void (*SetRadio)(tagCMDUI* ui, int32_t state);
  void (*SetText)(tagCMDUI* ui, const char* text);
  uintptr_t target[3]; /* for those four alone */
};

/* `control` is the command's toolbar control and `code` what that reports; else null, and 1 for a key. An
   answer of 0 is a failure, whose text the reader shows. */
typedef int32_t (*CmdExecuteProc)(const tagZRCMDINFOA* command, ZWND control, uint32_t code);
/* Whether the command can be used now. */
typedef int32_t (*CmdUpdateProc)(const tagZRCMDINFOA* command, ZWND control, tagCMDUI* ui);
typedef ZWND (*CmdControlProc)(uint32_t code, uintptr_t argument, uintptr_t value);

enum {
  /* The command's id and its extension's instance value; answers the window, made as a child of the frame.
     Its width counts as bar units; the toolbar gives it its height. */
  CMDCONTROL_CREATE = 1,
  CMDCONTROL_INFOBASE = 2 /* the control's window, and the active view's `tagTAV*` or null */
};

enum {
  CMDFLAG_NO_TOOLBAR = 1,
  CMDFLAG_TOOLBAR_ONLY = 2,
  /* It does nothing but change the infobase: where others could be editing that unseen, the reader first asks
     its user. */
  CMDFLAG_CHANGES = 4
};
enum { CMDKIND_NONE = 0, CMDKIND_BUTTON = 1, CMDKIND_SEPARATOR = 2, CMDKIND_CONTROL = 3 };

/* It must stay where it is for as long as it is registered. */
struct tagZRCMDINFOA {
  uint32_t cbSize;          /* sizeof */
  const char* lpszCategory; /* or a text's number in the module, which registering replaces by that text */
  const char* lpszName;     /* unique without regard to case; settings and links store it */
  CmdExecuteProc pfnExecute;
  CmdUpdateProc pfnUpdate; /* null: always enabled */
  uint32_t dwFlags;
  uintptr_t uStringID; /* "menu text|quick help|tool tip": below 65536 a text's number, else the text */
  uint32_t uBitmapID;  /* a picture of the module, with its cells side by side; 0 for none */
  int32_t nImage;      /* the cell */
  int32_t nKind;
  CmdControlProc pfnControl; /* for CMDKIND_CONTROL */
  uint32_t uCommandID;
};

#endif
