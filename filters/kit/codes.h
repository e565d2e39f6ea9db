// The codes that filters use to exchange documents. A reader sends the codes, chain filters can change them,
// and a writer receives them. Each code has two arguments, data and number. If an argument is a pointer, its
// target is valid only during the call. blocks.h contains the structs that arguments can point to. Text and
// names are in Windows-1252. Paths are the bytes that the file system uses.
//
// Definitions come before their first use, and each record begins with TF_RECORD_NEW. Nested content (popups,
// notes, headers, infobase information) must end before the surrounding text continues. For an example with
// headings and pictures, see examples/recipes.cpp.
#pragma once

#include <cstdint>

// The comments describe the two arguments of each code, "data" and "number". An argument that isn't mentioned
// is unused.
enum TFCODE : uint32_t {
  TF_NONE = 0,  // A chain filter that receives this code must send all codes that it has held back. Writers
                // ignore it.
  // Marks the part of a record that the table of contents shows. Only needed if this part isn't the first
  // paragraph. Send this code three times: with FLTHEADING_ANNOUNCE as the number before TF_RECORD_NEW, and
  // with FLTHEADING_BEGIN and FLTHEADING_END around the text.
  TF_CUSTOM_HEADING = 1001,
  TF_REMAP_RECORD_NEW = 1002,  // number: code that the writer processes instead of each TF_RECORD_NEW from
                               // now on; 0 ends this replacement
  TF_INSERT_NEXT_AFTER = 1003,
  TF_RECORD_NEW = 1004,  // data: name of the level, or null; number: pointer to the record's tagTAVID, or 0
  TF_REMOVE_RECORD = 1005,
  TF_SENT_PROXIMITY = 1006,
  TF_PARA_PROXIMITY = 1007,
  TF_END_PARA = 1008,
  TF_END_LINE = 1009,
  // Begins a new line. If no record is open, or the current record has a level, begins a new record instead.
  TF_NEW_LINE = 1010,
  TF_PAGE_BREAK = 1011,
  TF_TAB = 1012,
  TF_TABS = 1013,  // number: how many tabs
  TF_HARD_SPACE = 1014,
  TF_JUMPDEST = 1015,          // data: name of the destination; number: pointer to its tagTAVID
  TF_BOOKMARK = 1016,          // data: name of the bookmark; number: pointer to its tagTAVID
  TF_ADD_LEVEL = 1017,         // data: name of the level; the highest level comes first
  TF_JUMP_LINK = 1018,         // data: pointer to FLTJUMPLINK; number: tagTAVID* of the destination
  TF_OBJECT_LINK = 1019,       // data: pointer to FLTOBJECTLINK
  TF_POPUP_LINK = 1020,        // data: pointer to FLTPOPUPLINK, or null
  TF_START_LINK_TEXT = 1021,   // ends the content of a popup; the text of its link follows
  TF_NAMED_POPUP_LINK = 1022,  // data: name of the popup; number: name of the link style
  TF_PROGRAM_LINK = 1023,      // data: pointer to FLTPROGRAMLINK
  TF_QUERY_LINK = 1024,        // data: pointer to FLTQUERYLINK
  TF_DATA_LINK = 1025,         // data: name of the object; number: name of the link style
  TF_SCRIPT_LINK = 1026,       // data: script; number: name of the link style
  TF_ENDNOTE_LINK = 1027,      // data: pointer to FLTQUERYNOTE; number: name of the link style
  TFX_CUSTOM_LINK = 1028,      // data: type of the link; number: string with its parameters
  TFX_TAVLINK = 1029,          // data: pointer to tagTAVLINKA; number: name of the link style
  TF_END_LINK = 1030,
  TF_DEFINE_NAMED_POPUP = 1031,  // data: pointer to FLTNOTE; number: what to do if the popup already exists
                                 // (FLTDEF_*)
  TF_END_NAMED_POPUP = 1032,
  TF_NOTE = 1033,  // data: pointer to FLTNOTE, or null
  TF_END_NOTE = 1034,
  TF_COMMENT = 1035,  // data: text of the comment; number: its length
  // Begin a page header or footer. number: what to do if there already is one (FLTDEF_*)
  TF_HEADER = 1036,
  TF_FOOTER = 1037,
  TF_END_HEADER = 1038,
  TF_END_FOOTER = 1039,
  TF_GENERATE = 1040,  // number: kind of generated text, such as kGeneratedPageNumber
  // Information about the infobase. The text follows, up to TF_END_RESOURCE. number: what to do if the
  // information already exists (FLTDEF_*)
  TF_ABSTRACT = 1041,
  TF_AUTHOR = 1042,
  TF_DEFAULT_QUERY = 1043,
  TF_REMARK = 1044,
  TF_SUBJECT = 1045,
  TF_END_RESOURCE = 1046,  // number: the code that began the information, such as TF_AUTHOR
  TF_TITLE = 1047,         // data: title; number: FLTDEF_*
  TF_TITLE_PAGE = 1048,    // data: name of the object to display; number: FLTDEF_*
  TF_REV_DATE = 1049,      // data: date as text; number: FLTDEF_*
  TF_ENDALL_INFO_RES = 1050,
  TF_END_LIST = 1051,  // ends a list of levels, that is, of TF_ADD_LEVEL codes
  TF_DISABLE = 1052,
  TF_ENABLE = 1053,
  TF_LEVEL_STYLE = 1054,  // data: name of the level
  // Shows the progress, and returns TFERR_CANCELLED if the user has canceled the import. Send this code for
  // each record. data: pointer to tagFLTPOSINFO, or null; number: percentage
  TF_STATUS_UPDATE = 1055,
  TF_TEXT = 1056,             // data: text; number: its length, or 0 if it is null-terminated
  TF_INCLUDE_DEF = 1057,      // data: path of a definition file
  TF_INCLUDE_TMF = 1058,      // data: path of a flat file, which is a text file with markup
  TF_INCLUDE_FILE = 1059,     // data: name of the import filter; number: path of the file
  TF_TAV_PATHNAME = 1060,     // data: name of the import filter; number: path of the source
  TF_PARA_ATTR_FLAGS = 1061,  // data: pointer to tagTAVPARA
  TF_CHAR_ATTR_FLAGS = 1062,  // data: pointer to tagTAVCHARA with only the changed properties
  TF_PARAFORMAT = 1063,       // data: pointer to tagTAVPARA
  TF_CHARFORMAT = 1064,       // data: pointer to tagTAVCHARA with the complete format
  TFX_EXTENSION = 1065,       // data: type of the extension; number: string with its parameters
  // data: format of the source, such as "HTML"; number: text that could not be converted
  TFX_UNHANDLED_DATA = 1066,
  TF_BEGIN_TABLE = 1067,  // data: pointer to tagTAVTABLE, or null; number: FLTTABLE_* | (column count - 1)
  TF_END_TABLE = 1068,    // data: pointer to tagTAVTABLE, or null
  TF_BEGIN_ROW = 1069,    // number: FLTCELL_HEADER_ROW or 0
  TF_ROWBRK = 1070,       // number: FLTCELL_HEADER_ROW or 0
  TF_BEGIN_CELL = 1071,   // data: pointer to tagTAVCELL, or null; number: flt::CellAttributes
  TF_CELLFORMAT = 1072,   // data: pointer to tagTAVCELL; number: flt::CellAttributes
  TF_COLBRK = 1073,       // same arguments as TF_CELLFORMAT, for the cell that ends
  // Asks the writer whether it can store an object, before the object is defined. data: name of the object,
  // or a pointer to FLTOBJECTNAME for TF_OK_CLASS_OBJECT; number: pointer to FLTOBJECTDEF
  TF_OK_BRIXA_OBJECT = 1074,
  TF_OK_OLE_OBJECT = 1075,
  TF_OK_31_OBJECT = 1076,
  TF_OK_CLASS_OBJECT = 1077,
  TF_DEFINE_LEVEL_STYLE = 1078,  // data: name (null: body text); number: pointer to tagFLTCHARPARADEF
  TF_DEFINE_PARA_STYLE = 1079,   // data: name of the style; number: pointer to tagFLTCHARPARADEF
  TF_DEFINE_CHAR_STYLE = 1080,   // data: name of the style; number: pointer to tagFLTCHARDEF
  TF_DEFINE_LINK_STYLE = 1081,   // data: name of the style; number: pointer to tagFLTCHARDEF
  TF_DEFINE_FIELD = 1082,        // data: name of the field; number: pointer to tagFLTFIELDDEF
  TF_DEFINE_PEN = 1083,          // data: name of the highlighter; number: pointer to tagFLTCHARDEF
  TF_DEFINE_GROUP = 1084,        // data: name of the group; number: pointer to its tagTAVID
  // Defines an object. data: name of the object, or a pointer to FLTOBJECTNAME for TF_DEFINE_CLASS_OBJECT;
  // number: pointer to FLTOBJECTDEF
  TF_DEFINE_BRIXA_OBJECT = 1085,
  TF_DEFINE_OLE_OBJECT = 1086,
  TF_DEFINE_31_OBJECT = 1087,
  TF_DEFINE_CLASS_OBJECT = 1088,
  // Renames an item. data: old name, or a pointer to FLTOBJECTNAME for TF_RENAME_31_OBJECT and
  // TF_RENAME_CLASS_OBJECT; number: new name
  TF_RENAME_LEVEL = 1089,
  TF_RENAME_PARA_STYLE = 1090,
  TF_RENAME_CHAR_STYLE = 1091,
  TF_RENAME_LINK_STYLE = 1092,
  TF_RENAME_FIELD = 1093,
  TF_RENAME_PEN = 1094,
  TF_RENAME_GROUP = 1095,
  TF_RENAME_BRIXA_OBJECT = 1096,
  TF_RENAME_OLE_OBJECT = 1097,
  TF_RENAME_31_OBJECT = 1098,
  TF_RENAME_CLASS_OBJECT = 1099,
  // Deletes an item. data: name, or a pointer to FLTOBJECTNAME for TF_REMOVE_31_OBJECT and
  // TF_REMOVE_CLASS_OBJECT
  TF_REMOVE_LEVEL = 1100,
  TF_REMOVE_PARA_STYLE = 1101,
  TF_REMOVE_CHAR_STYLE = 1102,
  TF_REMOVE_LINK_STYLE = 1103,
  TF_REMOVE_FIELD = 1104,
  TF_REMOVE_PEN = 1105,
  TF_REMOVE_GROUP = 1106,
  TF_REMOVE_BRIXA_OBJECT = 1107,
  TF_REMOVE_OLE_OBJECT = 1108,
  TF_REMOVE_31_OBJECT = 1109,
  TF_REMOVE_CLASS_OBJECT = 1110,
  TF_APPLY_LEVEL = 1111,  // data: name of the level
  TF_PARA_STYLE = 1112,   // data: name of the style; number: pointer to its definition, a tagFLTCHARPARADEF
  TF_CHAR_STYLE = 1113,   // data: name of the style; number: pointer to its definition, a tagFLTCHARDEF
  TF_RESERVED3 = 1114,    // style of the next link; data: its name; number: pointer to tagFLTCHARDEF
  TF_FIELD = 1115,        // data: name of the field; number: pointer to its definition, a tagFLTCHARDEF
  TF_PEN = 1116,          // data: name of the highlighter; number: pointer to its definition, a tagFLTCHARDEF
  TF_GROUP = 1117,        // data: name of the group; number: pointer to its tagTAVID
  // Inserts an object into the text. data: name of the object, or a pointer to FLTOBJECTNAME for TF_31_OBJECT
  // and TF_CLASS_OBJECT; number: pointer to tagTAVXPICTURE
  TF_BRIXA_OBJECT = 1118,
  TF_OLE_OBJECT = 1119,
  TF_31_OBJECT = 1120,
  TF_CLASS_OBJECT = 1121,
  TF_END_RESERVED0 = 1122,
  TF_END_RESERVED1 = 1123,
  TF_END_CHAR_STYLE = 1124,  // data: name of the style
  TF_END_FIELD = 1125,       // data: name of the field
  TF_END_PEN = 1126,         // data: name of the highlighter
  TF_END_RESERVED5 = 1127,
  TF_END_RESERVED6 = 1128,
  TF_END_RESERVED7 = 1129,
  TF_END_RESERVED8 = 1130,
  TF_END_RESERVED9 = 1131,
  TF_RECONCILE_OPTION = 1132,   // data: pointer to FLTRECONCILEOPTION; number: FLTDEF_*
  TF_DEFAULT_PARTITION = 1133,  // data: name of the level; number: FLTDEF_*
  TF_DEFINE_PROPERTY = 1134,    // data: name of the property; number: pointer to FLTPROPERTYDEF
  TF_PROPERTY_HITLIST = 1135,   // data: pointer to an array of FLTHITLISTCOLUMN; number: flt::HitListSettings
  TF_PROPERTY_TAV_FONT = 1136,  // data: name of the font for the table of contents and other lists; number:
                                // flt::FontAttributes
  TF_PROPERTY_RESERVED2 = 1137,
  TF_PROPERTY_RESERVED3 = 1138,
  // Captures the content up to TF_RESERVED_D2, so that it can be inserted later. data: pointer to a uintptr_t
  // that receives the handle of the captured text
  TF_RESERVED_D1 = 1139,
  TF_RESERVED_D2 = 1140,  // ends the captured text
  TF_RESERVED_D3 = 1141,  // inserts a captured text; number: its handle
  TF_RESERVED_D4 = 1142,  // frees a captured text; number: its handle
  TF_RESERVED_D5 = 1143,
  TF_COMMAND_LINK = 1144,      // data: command; number: name of the link style
  TF_WWW_URL_LINK = 1145,      // data: address; number: name of the link style
  TF_LINK_RESERVED = 1146,     // 1147 and 1148 are reserved, too
  TF_WAYPOST_DATA = 1149,      // data: the constant FLTWAYPOST_INFOBASE, cast to a pointer; number: the
                               // infobase, a tagTAV*
  TF_31_TITLE_PAGE = 1150,     // data: pointer to FLTOBJECTNAME, whose className is the name of the object
                               // handler; number: FLTDEF_*
  TF_WALLPAPER = 1151,         // data: name of the object; number: flt::WallpaperSettings
  TF_PARA_EXTRAINFO = 1152,    // number: count of line ends << 16 | count of tabs, both in this paragraph
  TF_GET_BUILD_TO_TAV = 1153,  // data: tagTAV** that receives the infobase being written
  // Gets the number of records. data: pointer to a uint32_t that receives the number, or null. GetCodeInfo
  // has no entry for this code.
  TF_GET_RECORD_COUNT = 1154,
};

// Results that all functions of the framework and its tools return. If a result is negative, the import or
// export can't continue.
enum TFERR : int32_t {
  TFERR_OK = 0,
  TFERR_KEPT = 4,  // The item already exists and was not changed.
  TFERR_NOT_MADE = 100,
  TFERR_REFUSED = 101,  // The code isn't allowed in the current state.
  TFERR_NESTED_NOTE = 103,
  TFERR_NEEDS_DATA = 104,
  TFERR_NEEDS_NUMBER = 105,
  TFERR_NOT_HANDLED = 107,
  TFERR_NOTHING_TO_DO = 108,  // for example, because the file of an object was not found
  TFERR_NOT_DEFINED = 112,
  TFERR_NOT_REDEFINED = 113,
  TFERR_NO_MORE_OBJECTS = 115,
  // Reply to TF_OK_*_OBJECT: insert the object, but don't send its definition.
  TFERR_TAKEN_WITHOUT_DATA = 116,

  // Each of the results below has an error message. The message's string ID is the positive value, such as
  // 900 for -900.
  TFERR_NOT_INITIALIZED = -900,
  TFERR_GENERAL = -901,
  TFERR_NOT_FOUND = -902,
  TFERR_FILE = -903,
  TFERR_MEMORY = -904,
  TFERR_FORMAT = -905,
  TFERR_CANCELLED = -906,
  TFERR_FILTERS_DIFFER = -907,
  TFERR_NO_TO_FILTER = -908,
  TFERR_NO_FROM_FILTER = -909,
  TFERR_PARAMETER = -910,
  TFERR_RECORD_STOPPED = -911,
  TFERR_STEP_TEST = -912,
  TFERR_NO_TOOL = -913,
  TFERR_NO_OPTION = -914,
  TFERR_VERSION = -915,
  TFERR_NO_MANAGER = -916,
  TFERR_NO_LOG = -917,
  TFERR_NO_LIBRARY = -918,
  TFERR_SECURITY = -919,
  TFERR_IN_USE = -920,  // The output needs a change, such as a new level, that isn't possible while other
                        // users have it open.
};

// Bits of CodeInfo::classes, which describe where a code is allowed and what it needs.
enum : uint32_t {
  TFCLASS_IN_RECORD = 0x8,
  TFCLASS_IN_HEADER = 0x20,
  TFCLASS_NOT_IN_HEADER = 0x40,
  TFCLASS_STYLE_NAME = 0x100,
  TFCLASS_NEEDS_DATA = 0x200,
  TFCLASS_NEEDS_NUMBER = 0x400,
  TFCLASS_ENDS = 0x800,
  TFCLASS_STYLING = 0x1000,
  TFCLASS_DEFINES_STYLE = 0x2000,
  TFCLASS_RESOURCE = 0x8000,
  TFCLASS_TABLE = 0x10000,

  // For each kind of content, the classes of codes that aren't allowed in it.
  TFEXCLUDE_TOP = 0x20,
  TFEXCLUDE_POPUP = 0x4020,  // also for notes, named popups and captured text
  TFEXCLUDE_HEADER = 0x40,
  TFEXCLUDE_INFORMATION = 0x19060,
};

using TFCODEPROC = int32_t (*)(void* context, TFCODE code, const void* data, uintptr_t number);

namespace flt {

// The type of a code argument.
enum class ArgumentKind : uint8_t {
  kNone,
  kNumber,
  kFlags,
  kCode,
  kOpaque,
  kName,
  kCounted,  // characters; the number argument contains their count
  kColumns,  // array of FLTHITLISTCOLUMN; the low 16 bits of the number argument are its length
  kId,
  kChar,
  kPara,
  kTable,
  kCell,
  kPlacement,
  kLink,
  kJumpLink,
  kObjectLink,
  kPopupLink,
  kProgramLink,
  kQueryLink,
  kQueryNote,
  kNote,
  kCharStyle,
  kStyle,
  kField,
  kObject,
  kObjectName,
  kProperty,
  kReconcile,
};

struct CodeInfo {
  const char* name;
  uint32_t classes;
  ArgumentKind data, number;
};

constexpr TFCODE kFirstCode = TF_CUSTOM_HEADING, kLastNamedCode = TF_GET_BUILD_TO_TAV;

// Returns information about a code. If the code is unknown, the returned entry has an empty name, no classes
// and no arguments.
const CodeInfo& GetCodeInfo(TFCODE code);

}  // namespace flt
