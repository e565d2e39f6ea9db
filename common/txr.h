/* The content of records as a sequence of tokens, and the structures that tokens refer to.

   A token consists of a code and two values, a and b. If a value is a pointer, it is valid only during the
   call that passes the token. The same is true for pointers in the structure that it points to. Lengths and
   positions in the text are in twips (1/1440 inch). */
#ifndef COMMON_TXR_H
#define COMMON_TXR_H

#include <assert.h>
#include <stdint.h>

#include "common/tavid.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Tokens that are marked as "full" are only created when records are read, for example to mark hits. They are
   never part of the stored text.

   Text is in Windows-1252 and has no control characters: when text is written, each control character is
   replaced by a blank, even a line break. Instead, use TXR_TAB for tabs, TXR_NEW_LINE for a line break within
   a paragraph, TXR_END_PARA to end a paragraph, and TXR_RECORD_BREAK to end a record. */
enum {
  TXR_RECORD_BREAK = 0, /* the next record begins */
  TXR_MARK_A = 1,       /* end of a part of the requested data, such as a heading or a field; full */
  TXR_RECORD_ID = 2,    /* a: const tagTAVID*; full */
  TXR_VALUE_A = 3,      /* a: version of the record; full */
  TXR_SPAN_A = 4,       /* a: 1 at the start of a hit, 0 at its end; full */
  TXR_SPAN_B = 5,       /* a: 1 at the start of an excerpt with hits, 0 at its end; full */
  TXR_TEXT = 6,         /* a: const char*, b: length, which is at most 512 when reading */
  TXR_TAB = 7,          /* a: number of tabs */
  TXR_NEW_LINE = 8,
  TXR_END_PARA = 9,
  TXR_COLBRK = 10, /* end of a cell */
  TXR_ROWBRK = 11,
  TXR_END_TABLE = 12,
  TXR_PAGE_BREAK = 13,
  TXR_COMMENT = 14,        /* a: const char*, b: length */
  TXR_LEVEL_ID = 15,       /* a: const tagTAVID*; full */
  TXR_CUSTOM_HEADING = 16, /* a: 1 at the start of the heading, 0 at its end; only one heading in a record */
  TXR_GROUP = 17,          /* a: const tagTAVID[] with the groups of the record, b: count */
  TXR_FIELD = 18,          /* a: 1 at the start, 0 at the end, b: const tagTAVID* */
  TXR_HIGHLIGHTER = 19,    /* a: 1 at the start, 0 at the end, b: const tagTAVID* */
  TXR_CHAR_STYLE = 20,     /* a: const tagTAVID*, or null for none */
  TXR_CHARFORMAT = 21,     /* a: const tagTAVCHARA*, the complete format of the text that follows */
  TXR_PARA_STYLE = 22,     /* a: const tagTAVID* */
  TXR_PARAFORMAT = 23, /* a: const tagTAVPARA* with the formats that are set directly for this paragraph */
  TXR_BEGIN_TABLE = 24,
  TXR_TABLEFORMAT = 25, /* a: const tagTAVTABLE* */
  TXR_CELL = 26,        /* a: additional columns << 24 | additional rows << 16 | in header column << 1 | in
                           header row */
  TXR_CELLFORMAT = 27,  /* a: const tagTAVCELL* */
  TXR_LINK = 28,        /* a: const tagTAVLINKA*, or null at the end of the link, b: const tagTAVID* of the
                           link's style, or null */
  TXR_NOTE = 29,        /* a: const tagTAVLINKA* of the type Popup; belongs to the paragraph */
  TXR_JUMPDEST = 30,    /* a: const tagTAVID* */
  TXR_BOOKMARK = 31,    /* a: const tagTAVID* */
  TXR_PICTURE = 32,     /* a: const tagTAVID* of the object, b: const tagTAVXPICTURE* */
  TXR_GENERATE = 33,    /* a: kind of generated text, 0 to 255 */
  TXR_SHORT_A = 34, /* a: 0 if the heading has no children, 1 if it is collapsed, 2 if it is expanded; full */
  TXR_VALUE_B = 35, /* a: number of hits; full */
  TXR_PARA_PROXIMITY = 36, /* end of a paragraph for proximity searches */
  TXR_HARD_SPACE = 37,
  TXR_FLAG_B = 38,     /* the record is tagged; full */
  TXR_SCRIPT = 39,     /* a: const void*, b: length */
  TXR_CONTROL = 40,    /* a: const tagTAVCONTROLA* */
  TXR_VALUE_C = 41,    /* a: relevance; full */
  TXR_MARK_C = 42,     /* the record needs to be reconciled; full */
  TXR_DATA_BLOCK = 43, /* a: const void* to the path of headings above the record, b: length; full */
  TXR_FLAG_C = 45,     /* the record has been reconciled; full */
  TXR_SHORT_B = 46,    /* a: 1 if everything below the heading is selected, 0 if only a part of it is; full */
  TXR_SENT_PROXIMITY = 47 /* end of a sentence for proximity searches */
};
#define TXR_TOKEN_COUNT 48

/* Receives one token. Returns nonzero to continue, and 0 to stop. */
typedef int (*TXRPROC)(void* context, uint32_t token, uintptr_t a, uintptr_t b);

/* A source and a target for bytes. To pass data to your function, make one of these structures the first
   member of your own structure. */
typedef struct tagTAVREAD {
  uint32_t (*read)(struct tagTAVREAD* reader, void* buffer,
                   uint32_t size); /* returns the number of bytes read; less than `size` only at the end */
} tagTAVREAD;
typedef struct tagTAVWRITE {
  int (*write)(struct tagTAVWRITE* writer, const void* bytes, uint32_t count); /* returns 0 to cancel */
} tagTAVWRITE;

/* Functions that a writer of tokens calls at a record break, and when it gets the level or the ID of a
   record. Each of them can be null. */
typedef struct tagTAVRECORDFUNC {
  void (*recordBreak)(struct tagTAVRECORDFUNC* records);
  void (*setLevel)(struct tagTAVRECORDFUNC* records, const tagTAVID* level);
  void (*setId)(struct tagTAVRECORDFUNC* records, const tagTAVID* id);
} tagTAVRECORDFUNC;

/* Each of the following structures for formats begins with its size. A member is valid only if its bit in
   `mask` is set. */

/* In a color, the lowest byte is red, followed by green and blue, so 0 is black, even in a background. If
   this bit is set, the default color is used instead: the default text color for text and lines, and the
   default background color for backgrounds. */
#define TAVCOLOR_SPECIAL 0x01000000u

typedef struct tagTAVBORDER {
  int32_t space; /* distance between line and text */
  int32_t width; /* 0 for no line */
  uint32_t color;
  int32_t reserved;
} tagTAVBORDER;

typedef struct tagTAVSHADE {
  int32_t pattern; /* 0 none, 1 solid */
  uint32_t color;
  uint32_t reserved;
} tagTAVSHADE;

/* To return to the format that the styles define, write a TXR_CHARFORMAT with the mask 0. */
enum {
  TAVCHAR_BOLD = 0x1,
  TAVCHAR_ITALIC = 0x2,
  TAVCHAR_UNDERLINE = 0x4,
  TAVCHAR_STRIKEOUT = 0x8,
  TAVCHAR_HIDDEN = 0x10,
  TAVCHAR_ATTRIBUTE6 = 0x20,
  TAVCHAR_OUTLINE = 0x40,
  TAVCHAR_SHADOW = 0x80,
  TAVCHAR_FONT = 0x100, /* name, family and character set */
  TAVCHAR_SIZE = 0x200,
  TAVCHAR_TEXTCOLOR = 0x400,
  TAVCHAR_BACKCOLOR = 0x800,
  TAVCHAR_OFFSET = 0x1000
};
typedef struct tagTAVCHARA {
  uint32_t size;
  uint32_t mask;
  uint8_t bold;
  uint8_t italic;
  uint8_t underline; /* 0 none, 1 single, 2 double */
  uint8_t strikeout;
  uint8_t hidden;
  uint8_t attribute6;
  uint8_t outline;
  uint8_t shadow;
  char fontName[32];
  uint8_t fontFamily;
  uint8_t charSet; /* 1 ANSI, 2 OEM, 3 symbol, 128 Shift-JIS, 0 any other */
  uint8_t reserved[2];
  int32_t fontSize;
  uint32_t textColor;
  uint32_t backColor;
  int32_t offset; /* distance from the baseline; positive values lower the text */
} tagTAVCHARA;

typedef struct tagTAVTAB {
  int32_t position; /* 32766 for the middle of the line, 32767 for its right edge */
  uint8_t kind;     /* low four bits: 0 left, 1 center, 2 right, 3 decimal; high four bits: the leader */
  uint8_t reserved[3];
} tagTAVTAB;

#define TAVPARA_MAX_TABS 40
enum {
  TAVPARA_ALIGNMENT = 0x1,
  TAVPARA_LINEHEIGHT = 0x2,
  TAVPARA_LINESPACING = 0x4,
  TAVPARA_WIDTH = 0x8,
  TAVPARA_SPACEBEFORE = 0x10,
  TAVPARA_SPACEAFTER = 0x20,
  TAVPARA_LEFTINDENT = 0x40,
  TAVPARA_RIGHTINDENT = 0x80,
  TAVPARA_FIRSTINDENT = 0x100,
  TAVPARA_TABS = 0x200,
  TAVPARA_LEFTBORDER = 0x400,
  TAVPARA_TOPBORDER = 0x800,
  TAVPARA_RIGHTBORDER = 0x1000,
  TAVPARA_BOTTOMBORDER = 0x2000,
  TAVPARA_SHADE = 0x4000,
  TAVPARA_FLAG1 = 0x8000,
  TAVPARA_FLAG2 = 0x10000
};
typedef struct tagTAVPARA {
  uint32_t size;
  uint32_t mask;
  uint32_t alignment;  /* 0 left, 1 centered, 2 right, 3 justified */
  int32_t lineHeight;  /* minimum height of a line */
  int32_t lineSpacing; /* whole lines in the low byte, 1/256 lines in the next one */
  int32_t width;       /* 0 for the width of the window */
  int32_t spaceBefore;
  int32_t spaceAfter;
  int32_t leftIndent;
  int32_t rightIndent;
  int32_t firstIndent; /* relative to the left indent */
  uint32_t tabCount;
  tagTAVTAB tabs[TAVPARA_MAX_TABS];
  tagTAVBORDER leftBorder;
  tagTAVBORDER topBorder;
  tagTAVBORDER rightBorder;
  tagTAVBORDER bottomBorder;
  tagTAVSHADE shade;
  uint8_t flag1;
  uint8_t flag2;
  uint8_t reserved[2];
} tagTAVPARA;

/* Specifies the style or level of the paragraph that comes after one with this style or level. It is stored
   and exported, but has no other effect. */
typedef struct tagTAVSTYLE {
  uint32_t size;
  uint32_t nextMode; /* what `next` identifies: 0 nothing, 1 a level, 2 a paragraph style */
  tagTAVID next;
} tagTAVSTYLE;

/* Tables and cells have their borders in the order left, top, right, bottom. Their bits are in a different
   order. */
#define TAVTABLE_MAX_COLUMNS 32
enum {
  TAVTABLE_COLUMNS = 0x1,
  TAVTABLE_ALIGNMENT = 0x4,
  TAVTABLE_GAP = 0x10,
  TAVTABLE_PADDING = 0x20,
  TAVTABLE_SPACEBEFORE = 0x40,
  TAVTABLE_SPACEAFTER = 0x80,
  TAVTABLE_LEFTINDENT = 0x100,
  TAVTABLE_RIGHTINDENT = 0x200,
  TAVTABLE_LEFTBORDER = 0x400,
  TAVTABLE_RIGHTBORDER = 0x800,
  TAVTABLE_TOPBORDER = 0x1000,
  TAVTABLE_BOTTOMBORDER = 0x2000,
  TAVTABLE_ROWBORDER = 0x4000,
  TAVTABLE_COLUMNBORDER = 0x8000,
  TAVTABLE_SHADE = 0x10000
};
typedef struct tagTAVTABLE {
  uint32_t size;
  uint32_t mask;
  uint32_t columnCount;
  int32_t columnWidths[TAVTABLE_MAX_COLUMNS]; /* if negative: share of the remaining width, in 1/10000 */
  uint32_t alignment;                         /* 0 left, 1 right, 2 centered */
  int32_t gap;
  int32_t padding;
  int32_t spaceBefore;
  int32_t spaceAfter;
  int32_t leftIndent;
  int32_t rightIndent;
  tagTAVBORDER leftBorder;
  tagTAVBORDER topBorder;
  tagTAVBORDER rightBorder;
  tagTAVBORDER bottomBorder;
  tagTAVBORDER rowBorder;    /* between rows */
  tagTAVBORDER columnBorder; /* between columns */
  tagTAVSHADE shade;
} tagTAVTABLE;

enum {
  TAVCELL_HEIGHT = 0x2,
  TAVCELL_ALIGNMENT = 0x8,
  TAVCELL_LEFTBORDER = 0x400,
  TAVCELL_RIGHTBORDER = 0x800,
  TAVCELL_TOPBORDER = 0x1000,
  TAVCELL_BOTTOMBORDER = 0x2000,
  TAVCELL_SHADE = 0x10000,
  TAVCELL_FLAG1 = 0x20000,
  TAVCELL_FLAG2 = 0x40000
};
typedef struct tagTAVCELL {
  uint32_t size;
  uint32_t mask;
  int32_t height;     /* minimum height of the row */
  uint32_t alignment; /* 0 top, 1 bottom, 2 centered */
  tagTAVBORDER leftBorder;
  tagTAVBORDER topBorder;
  tagTAVBORDER rightBorder;
  tagTAVBORDER bottomBorder;
  tagTAVSHADE shade;
  uint8_t flag1;
  uint8_t flag2;
  uint8_t reserved[2];
} tagTAVCELL;

/* The appearance of an object in the text. There is no mask: members that contain only zeros aren't set. */
typedef struct tagTAVXPICTURE {
  uint32_t size;
  int32_t width; /* 0 for the object's own width */
  int32_t height;
  tagTAVBORDER leftBorder;
  tagTAVBORDER topBorder;
  tagTAVBORDER rightBorder;
  tagTAVBORDER bottomBorder;
  tagTAVSHADE shade;
} tagTAVXPICTURE;

/* A link or a note. `content` is record text that is displayed when the user opens the link or note. `data`
   specifies where it leads. The format of `data` depends on the type name:

      Jump                   destination ID
      Query                  1 byte "show only records with hits", encoded query
      Object                 object ID, 1 byte "fit to the window"
      Inter Infobase Jump    infobase, 8-bit length and name of the destination
      Inter Infobase Query   infobase, 16-bit length and encoded query, 1 byte as for Query
      Inter Infobase Object  infobase, 8-bit length and class, 8-bit length and name, 1 byte as for Object
      Popup                  size, caption
      End Note               size, 8-bit length and caption, encoded query
      Named Popup, Data      object ID
      Web, Program, Command, Script, and any other type      a text, such as the address

   IDs are compressed with Tav_CompressID. "infobase" means the ID of the infobase, the 16-bit length of its
   locator, and the locator. "size" means a width and a height of 16 bits each, in twips. Numbers are
   little-endian, and 16-bit lengths are signed. A text without a length continues to the end of the data. To
   encode a query, call Query_EncodeQueryA (query/component.h). */
typedef struct tagTAVLINKA {
  uint32_t size;
  char typeName[128];
  uint32_t dataLength;
  const void* data;
  uint32_t contentLength;
  const void* content;
} tagTAVLINKA;

typedef struct tagTAVCONTROLA {
  uint32_t size;
  uint32_t value;
  uint16_t short1;
  uint16_t short2;
  uint8_t bytes[8];
  uint32_t dataLength;
  const void* data;
  int32_t width;
  int32_t height;
  tagTAVBORDER leftBorder;
  tagTAVBORDER topBorder;
  tagTAVBORDER rightBorder;
  tagTAVBORDER bottomBorder;
  tagTAVSHADE shade;
} tagTAVCONTROLA;

static_assert(sizeof(tagTAVBORDER) == 16 && sizeof(tagTAVSHADE) == 12 && sizeof(tagTAVTAB) == 8, "layout");
static_assert(sizeof(tagTAVCHARA) == 68 && sizeof(tagTAVPARA) == 448 && sizeof(tagTAVSTYLE) == 24, "layout");
static_assert(sizeof(tagTAVTABLE) == 276 && sizeof(tagTAVCELL) == 96 && sizeof(tagTAVXPICTURE) == 88,
              "layout");

#ifdef __cplusplus
}
#endif

#endif
