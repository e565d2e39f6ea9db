// The codes in which a document travels from a reader through chain filters to a writer. A code has two
// words, data and number; what they point to is valid during the call only. blocks.h has the records.
//
// Definitions come before their use, a record begins with TF_RECORD_NEW, and nested content (popups, notes,
// headers, information) is ended before what is around it goes on.
#pragma once

#include <cstdint>

// The comments name data and number.
enum TFCODE : uint32_t {
  TF_NONE = 0,                 // writers ignore it; a chain filter hands over what it holds back
  TF_CUSTOM_HEADING = 1001,    // -, FLTHEADING_*
  TF_REMAP_RECORD_NEW = 1002,  // -, the code that later TF_RECORD_NEW stand for, or 0
  TF_INSERT_NEXT_AFTER = 1003,
  TF_RECORD_NEW = 1004,  // level or null, tagTAVID or 0
  TF_REMOVE_RECORD = 1005,
  TF_SENT_PROXIMITY = 1006,
  TF_PARA_PROXIMITY = 1007,
  TF_END_PARA = 1008,
  TF_END_LINE = 1009,
  TF_NEW_LINE = 1010,  // a line end, or a record where there is none
  TF_PAGE_BREAK = 1011,
  TF_TAB = 1012,
  TF_TABS = 1013,  // -, count
  TF_HARD_SPACE = 1014,
  TF_JUMPDEST = 1015,          // name, tagTAVID
  TF_BOOKMARK = 1016,          // name, tagTAVID
  TF_ADD_LEVEL = 1017,         // name
  TF_JUMP_LINK = 1018,         // FLTJUMPLINK, tagTAVID
  TF_OBJECT_LINK = 1019,       // FLTOBJECTLINK
  TF_POPUP_LINK = 1020,        // FLTPOPUPLINK or null
  TF_START_LINK_TEXT = 1021,   // ends a popup's content
  TF_NAMED_POPUP_LINK = 1022,  // name, style
  TF_PROGRAM_LINK = 1023,      // FLTPROGRAMLINK
  TF_QUERY_LINK = 1024,        // FLTQUERYLINK
  TF_DATA_LINK = 1025,         // object, style
  TF_SCRIPT_LINK = 1026,       // script, style
  TF_ENDNOTE_LINK = 1027,      // FLTQUERYNOTE, style
  TFX_CUSTOM_LINK = 1028,      // type, parameters
  TFX_TAVLINK = 1029,          // tagTAVLINKA, style
  TF_END_LINK = 1030,
  TF_DEFINE_NAMED_POPUP = 1031,  // FLTNOTE, mode
  TF_END_NAMED_POPUP = 1032,
  TF_NOTE = 1033,  // FLTNOTE or null
  TF_END_NOTE = 1034,
  TF_COMMENT = 1035,  // bytes, count
  TF_HEADER = 1036,   // -, mode
  TF_FOOTER = 1037,   // -, mode
  TF_END_HEADER = 1038,
  TF_END_FOOTER = 1039,
  TF_GENERATE = 1040,       // -, kind of generated text
  TF_ABSTRACT = 1041,       // -, mode
  TF_AUTHOR = 1042,         // -, mode
  TF_DEFAULT_QUERY = 1043,  // -, mode
  TF_REMARK = 1044,         // -, mode
  TF_SUBJECT = 1045,        // -, mode
  TF_END_RESOURCE = 1046,   // -, the code that began it
  TF_TITLE = 1047,          // text, mode
  TF_TITLE_PAGE = 1048,     // object, mode
  TF_REV_DATE = 1049,       // text, mode
  TF_ENDALL_INFO_RES = 1050,
  TF_END_LIST = 1051,  // ends a run of TF_ADD_LEVEL
  TF_DISABLE = 1052,
  TF_ENABLE = 1053,
  TF_LEVEL_STYLE = 1054,          // name
  TF_STATUS_UPDATE = 1055,        // tagFLTPOSINFO or null, percent
  TF_TEXT = 1056,                 // bytes, count (0: up to the terminating zero)
  TF_INCLUDE_DEF = 1057,          // file
  TF_INCLUDE_TMF = 1058,          // file
  TF_INCLUDE_FILE = 1059,         // From tool, file
  TF_TAV_PATHNAME = 1060,         // kind of source, its path
  TF_PARA_ATTR_FLAGS = 1061,      // tagTAVPARA
  TF_CHAR_ATTR_FLAGS = 1062,      // tagTAVCHARA with the changes
  TF_PARAFORMAT = 1063,           // tagTAVPARA
  TF_CHARFORMAT = 1064,           // tagTAVCHARA, the whole format
  TFX_EXTENSION = 1065,           // type, parameters
  TFX_UNHANDLED_DATA = 1066,      // source's format, text
  TF_BEGIN_TABLE = 1067,          // tagTAVTABLE or null, FLTTABLE_* | columns - 1
  TF_END_TABLE = 1068,            // tagTAVTABLE
  TF_BEGIN_ROW = 1069,            // -, FLTCELL_HEADER_ROW
  TF_ROWBRK = 1070,               // -, FLTCELL_HEADER_ROW
  TF_BEGIN_CELL = 1071,           // tagTAVCELL or null, CellWord
  TF_CELLFORMAT = 1072,           // tagTAVCELL, CellWord
  TF_COLBRK = 1073,               // the same, of the cell that ends
  TF_OK_BRIXA_OBJECT = 1074,      // name, FLTOBJECTDEF
  TF_OK_OLE_OBJECT = 1075,        // name, FLTOBJECTDEF
  TF_OK_31_OBJECT = 1076,         // name, FLTOBJECTDEF
  TF_OK_CLASS_OBJECT = 1077,      // FLTOBJECTNAME, FLTOBJECTDEF
  TF_DEFINE_LEVEL_STYLE = 1078,   // name (null: the normal level), tagFLTCHARPARADEF
  TF_DEFINE_PARA_STYLE = 1079,    // name, tagFLTCHARPARADEF
  TF_DEFINE_CHAR_STYLE = 1080,    // name, tagFLTCHARDEF
  TF_DEFINE_LINK_STYLE = 1081,    // name, tagFLTCHARDEF
  TF_DEFINE_FIELD = 1082,         // name, tagFLTFIELDDEF
  TF_DEFINE_PEN = 1083,           // name, tagFLTCHARDEF
  TF_DEFINE_GROUP = 1084,         // name, tagTAVID
  TF_DEFINE_BRIXA_OBJECT = 1085,  // name, FLTOBJECTDEF
  TF_DEFINE_OLE_OBJECT = 1086,    // name, FLTOBJECTDEF
  TF_DEFINE_31_OBJECT = 1087,     // name, FLTOBJECTDEF
  TF_DEFINE_CLASS_OBJECT = 1088,  // FLTOBJECTNAME, FLTOBJECTDEF
  TF_RENAME_LEVEL = 1089,         // name, new name
  TF_RENAME_PARA_STYLE = 1090,    // name, new name
  TF_RENAME_CHAR_STYLE = 1091,    // name, new name
  TF_RENAME_LINK_STYLE = 1092,    // name, new name
  TF_RENAME_FIELD = 1093,         // name, new name
  TF_RENAME_PEN = 1094,           // name, new name
  TF_RENAME_GROUP = 1095,         // name, new name
  TF_RENAME_BRIXA_OBJECT = 1096,  // name, new name
  TF_RENAME_OLE_OBJECT = 1097,    // name, new name
  TF_RENAME_31_OBJECT = 1098,     // FLTOBJECTNAME, new name
  TF_RENAME_CLASS_OBJECT = 1099,  // FLTOBJECTNAME, new name
  TF_REMOVE_LEVEL = 1100,         // name
  TF_REMOVE_PARA_STYLE = 1101,    // name
  TF_REMOVE_CHAR_STYLE = 1102,    // name
  TF_REMOVE_LINK_STYLE = 1103,    // name
  TF_REMOVE_FIELD = 1104,         // name
  TF_REMOVE_PEN = 1105,           // name
  TF_REMOVE_GROUP = 1106,         // name
  TF_REMOVE_BRIXA_OBJECT = 1107,  // name
  TF_REMOVE_OLE_OBJECT = 1108,    // name
  TF_REMOVE_31_OBJECT = 1109,     // FLTOBJECTNAME
  TF_REMOVE_CLASS_OBJECT = 1110,  // FLTOBJECTNAME
  TF_APPLY_LEVEL = 1111,          // name
  TF_PARA_STYLE = 1112,           // name, tagFLTCHARPARADEF
  TF_CHAR_STYLE = 1113,           // name, tagFLTCHARDEF
  TF_RESERVED3 = 1114,            // a link style in use: name, tagFLTCHARDEF
  TF_FIELD = 1115,                // name, tagFLTCHARDEF
  TF_PEN = 1116,                  // name, tagFLTCHARDEF
  TF_GROUP = 1117,                // name, tagTAVID
  TF_BRIXA_OBJECT = 1118,         // name, tagTAVXPICTURE
  TF_OLE_OBJECT = 1119,           // name, tagTAVXPICTURE
  TF_31_OBJECT = 1120,            // FLTOBJECTNAME, tagTAVXPICTURE
  TF_CLASS_OBJECT = 1121,         // FLTOBJECTNAME, tagTAVXPICTURE
  TF_END_RESERVED0 = 1122,
  TF_END_RESERVED1 = 1123,
  TF_END_CHAR_STYLE = 1124,  // name
  TF_END_FIELD = 1125,       // name
  TF_END_PEN = 1126,         // name
  TF_END_RESERVED5 = 1127,
  TF_END_RESERVED6 = 1128,
  TF_END_RESERVED7 = 1129,
  TF_END_RESERVED8 = 1130,
  TF_END_RESERVED9 = 1131,
  TF_RECONCILE_OPTION = 1132,   // FLTRECONCILEOPTION, mode
  TF_DEFAULT_PARTITION = 1133,  // level, mode
  TF_DEFINE_PROPERTY = 1134,    // name, FLTPROPERTYDEF
  TF_PROPERTY_HITLIST = 1135,   // FLTHITLISTCOLUMN[], HitListWord
  TF_PROPERTY_TAV_FONT = 1136,  // name, FontWord
  TF_PROPERTY_RESERVED2 = 1137,
  TF_PROPERTY_RESERVED3 = 1138,
  TF_RESERVED_D1 = 1139,  // begins a capture: uintptr_t* for its handle
  TF_RESERVED_D2 = 1140,  // ends it
  TF_RESERVED_D3 = 1141,  // replays it: -, handle
  TF_RESERVED_D4 = 1142,  // frees it: -, handle
  TF_RESERVED_D5 = 1143,
  TF_COMMAND_LINK = 1144,      // command, style
  TF_WWW_URL_LINK = 1145,      // address, style
  TF_LINK_RESERVED = 1146,     // and the next two
  TF_WAYPOST_DATA = 1149,      // FLTWAYPOST_INFOBASE as a number, tagTAV*
  TF_31_TITLE_PAGE = 1150,     // FLTOBJECTNAME with the handler as its class, mode
  TF_WALLPAPER = 1151,         // object, WallpaperWord
  TF_PARA_EXTRAINFO = 1152,    // -, line ends << 16 | tabs
  TF_GET_BUILD_TO_TAV = 1153,  // tagTAV** to fill
  TF_GET_RECORD_COUNT = 1154,  // uint32_t* to fill, or null; it has no name
};

// What every procedure of the framework and its tools answers. Negative: the run cannot go on.
enum TFERR : int32_t {
  TFERR_OK = 0,
  TFERR_KEPT = 4,  // it exists already, and stays
  TFERR_NOT_MADE = 100,
  TFERR_REFUSED = 101,  // not in this state
  TFERR_NESTED_NOTE = 103,
  TFERR_NEEDS_DATA = 104,
  TFERR_NEEDS_NUMBER = 105,
  TFERR_NOT_HANDLED = 107,
  TFERR_NOTHING_TO_DO = 108,  // of an object: its file was not found
  TFERR_NOT_DEFINED = 112,
  TFERR_NOT_REDEFINED = 113,
  TFERR_NO_MORE_OBJECTS = 115,
  TFERR_TAKEN_WITHOUT_DATA = 116,  // to a question for an object: place it, but send no definition

  TFERR_NOT_INITIALIZED = -900,  // the text of each is the string of its number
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
};

// The bits of a code's class word.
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

  // The classes that each kind of content excludes.
  TFEXCLUDE_TOP = 0x20,
  TFEXCLUDE_POPUP = 0x4020,  // notes, named popups and captures too
  TFEXCLUDE_HEADER = 0x40,
  TFEXCLUDE_INFORMATION = 0x19060,
};

using TFCODEPROC = int32_t (*)(void* context, TFCODE code, const void* data, uintptr_t number);

namespace flt {

// What one of a code's two words holds.
enum class ArgumentKind : uint8_t {
  kNone,
  kNumber,
  kFlags,
  kCode,
  kOpaque,
  kName,
  kCounted,  // bytes, counted by the number
  kColumns,  // counted by the number's low half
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

// For a code without a name: an empty name, no class and no words.
const CodeInfo& GetCodeInfo(TFCODE code);

}  // namespace flt
