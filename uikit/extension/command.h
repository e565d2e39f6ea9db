/* A command, which can be started from a menu, a toolbar or the keyboard. This header must remain valid C,
   because extensions written in C define commands of their own. */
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

/* The functions with which a command's update procedure sets the state of its menu item or button. */
struct tagCMDUI {
  void (*Enable)(tagCMDUI* ui, int32_t enabled);
  void (*SetCheck)(tagCMDUI* ui, int32_t state); /* 0 off, 1 on, 2 mixed */
  void (*SetRadio)(tagCMDUI* ui, int32_t state);
  void (*SetText)(tagCMDUI* ui, const char* text);
  uintptr_t target[3]; /* used internally by these four functions */
};

/* Executes a command. If it was started with its own toolbar control, `control` is that control and `code` is
   the control's notification code. Otherwise, `control` is null, and `code` is 1 if the user pressed a key.
   Returns 0 after an error; the reader then shows the error message. */
typedef int32_t (*CmdExecuteProc)(const tagZRCMDINFOA* command, ZWND control, uint32_t code);
/* Returns whether the command can be used at the moment. */
typedef int32_t (*CmdUpdateProc)(const tagZRCMDINFOA* command, ZWND control, tagCMDUI* ui);
typedef ZWND (*CmdControlProc)(uint32_t code, uintptr_t argument, uintptr_t value);

enum {
  /* argument: the command's ID; value: the instance value of its extension. Returns the new control, a child
     window of the frame. The width of the control is interpreted in units of 4/3 pixels, or more if the
     desktop's font is large. The toolbar sets its height. */
  CMDCONTROL_CREATE = 1,
  CMDCONTROL_INFOBASE = 2 /* argument: the control; value: the active view's `tagTAV*` or null */
};

enum {
  CMDFLAG_NO_TOOLBAR = 1,
  CMDFLAG_TOOLBAR_ONLY = 2,
  /* The only effect of the command is to change the infobase. If other people could be editing the infobase
     unnoticed, the reader asks the user for confirmation before it runs such a command. */
  CMDFLAG_CHANGES = 4
};
enum { CMDKIND_NONE = 0, CMDKIND_BUTTON = 1, CMDKIND_SEPARATOR = 2, CMDKIND_CONTROL = 3 };

/* Must remain at the same address as long as the command is registered. */
struct tagZRCMDINFOA {
  uint32_t cbSize;          /* sizeof(tagZRCMDINFOA) */
  const char* lpszCategory; /* a string, or the number of a text in the module; registering the command
                               replaces the number with the text */
  const char* lpszName;     /* must be unique, ignoring case; settings and links refer to the command by this
                               name */
  CmdExecuteProc pfnExecute;
  CmdUpdateProc pfnUpdate; /* null if the command is always enabled */
  uint32_t dwFlags;
  uintptr_t uStringID; /* "menu text|quick help|tool tip"; values below 65536 are the number of a text */
  uint32_t uBitmapID;  /* number of a picture in the module that contains the images of several buttons in a
                          row; 0 for none */
  int32_t nImage;      /* index of the button's image in that picture */
  int32_t nKind;
  CmdControlProc pfnControl; /* only for CMDKIND_CONTROL */
  uint32_t uCommandID;
};

#endif
