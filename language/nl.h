/* The interface of a language module: words, sort keys, typed values, query filter and dictionary.
 *
 * Modules are loaded by name, so that nobody links with these functions. Every function NL_X has a function
 * type NL_X_Func, to bind it with:
 *
 *   NL_ParseText_Func* parseText = (NL_ParseText_Func*)dlsym(module, "NL_ParseText");
 *
 * Text is Windows-1252, one byte a character, and ended by a NUL where no length is given with it. Lengths
 * and offsets count bytes. Functions that fill a text buffer cut to its size - 1 and always end it. Between
 * NL_Init and the matching NL_Terminate any number of threads may call. */
#ifndef LANGUAGE_NL_H
#define LANGUAGE_NL_H

#include <stdint.h>

#if defined(__GNUC__)
#define NL_API __attribute__((visibility("default")))
#else
#define NL_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* Result codes. Functions that can fail fill the error text buffer given to them. */
enum {
  NL_OK = 0,
  NL_FILTER_FAILED = 2, /* NL_GetFilteredQuery: the query is wrong, or no dictionary is there */
  NL_OUT_OF_MEMORY = 3,
  NL_NOT_FOUND = 4,            /* a table or the chained module is missing */
  NL_DICTIONARY_NOT_READY = 5, /* not started, or its file cannot be opened */
  NL_DICTIONARY_REFUSED = 6,
  NL_DICTIONARY_FULL = 7,
  NL_DICTIONARY_NO_ENTRY = 8
};

/* ---- Start and stop ---- */

/* Counted. The first start builds the tables; NL_OK or the code of the step that failed. */
typedef int32_t NL_Init_Func(char* errorText, uint32_t errorTextSize, uintptr_t reserved);
typedef void NL_Terminate_Func(void);

/* The name by which infobases and the settings store know the module, its locale and its code page. Needs no
 * start. Each output may be null. */
typedef void NL_GetModuleInfo_Func(char* name, uint32_t nameSize, uint32_t* localeId, uint32_t* codePage);

/* The modules define no value types of their own: never calls the procedure. */
typedef void NL_EnumUserTypes_Func(void* proc, void* context);

/* ---- Words ---- */

/* How a text is read. */
enum {
  NL_COMPLETE = 1, /* the text ends here: a word or value that runs to its end counts */

  /* Words */
  NL_QUERY = 4,     /* wildcard tokens are word characters, and spelling equivalents are sent */
  NL_STOPWORDS = 8, /* look every word up among the stop words */
  NL_BACKWARD = 16, /* NL_ParseWord: the text lies before the pointer, which is on its last character */
  NL_STOPWORD = 64, /* told to the word procedure: this is a stop word */

  /* Dates, times and numbers */
  NL_FROM_START = 2,      /* a value may begin with the text; else only behind a blank or a bracket */
  NL_WILDCARDS = 4,       /* a run of wildcard tokens stands for any part of a value, and gives -1 */
  NL_YEARS_FROM_2000 = 32 /* two-digit years 0 to 49 are 2000 to 2049 */
};

/* Inside query words and match patterns these two bytes stand for "?" and "*". */
enum { NL_ANY_CHARACTER = 2, NL_ANY_RUN = 3 };

/* One word. `start` and `sourceLength` say where it stands in the text; `word` itself may be an equivalent
 * spelling, valid only during the call, which carries the number of the word that it replaces. `span` is 1.
 * A nonzero result ends the walk. */
typedef int32_t NL_WordProc(void* context, const char* word, uint32_t length, uint32_t start,
                            uint32_t sourceLength, uint32_t number, uint32_t span, uint32_t flags);

/* Sends every word of the text. 0, or the procedure's nonzero result. A text that comes in pieces is walked
 * without NL_COMPLETE, each piece from `resume` of the one before it, and the last one with it. */
typedef int32_t NL_ParseText_Func(NL_WordProc* proc, void* context, const char* text, uint32_t length,
                                  uint32_t flags, uint32_t* resume, uint32_t* count);

/* Finds one word. `wordStart` is the distance from `text` to the word's nearest character. A `wordLength` of
 * 0 means that there is none, or none that is known to end. */
typedef void NL_ParseWord_Func(const char* text, uint32_t length, uint32_t flags, uint32_t* wordStart,
                               uint32_t* wordLength);

/* ---- Characters ---- */

typedef int32_t NL_IsAlpha_Func(uint8_t character);
typedef int32_t NL_IsUpper_Func(uint8_t character);
typedef int32_t NL_IsLower_Func(uint8_t character);
typedef int32_t NL_IsSpace_Func(uint8_t character);
typedef uint8_t NL_ToUpper_Func(uint8_t character);
typedef uint8_t NL_ToLower_Func(uint8_t character);
typedef void NL_StrToUpper_Func(char* text);
typedef void NL_StrToLower_Func(char* text);

/* ---- Common words ---- */

/* NUL-ended words, most frequent first, ended by an empty one. Valid until NL_Terminate. */
typedef int32_t NL_GetDefaultGoWordsTable_Func(const char** table, char* errorText, uint32_t errorTextSize);
typedef void NL_ReleaseDefaultGoWordsTable_Func(void);

/* ---- Sort keys ---- */

/* Keys sort as bytes, over the shorter length, then the shorter one first. Stored in every infobase. With
 * `withCase` capitals count. When it does not fit, it is the key of the longest beginning that does. */
typedef void NL_ConvertStringToSortKey_Func(const char* text, uint32_t length, int32_t withCase, uint8_t* key,
                                            uint32_t keySize, uint32_t* keyLength);
/* Returns the text's length. */
typedef uint32_t NL_ConvertSortKeyToString_Func(const uint8_t* key, uint32_t keyLength, int32_t withCase,
                                                char* text, uint32_t textSize);

typedef struct tagNLMATCHPATTERN {
  char pattern[52]; /* at most 49 characters, with wildcard tokens, and a NUL */
  uint32_t withCase;
  uint8_t lowKey[150]; /* a word can match when its key is not below this one ... */
  uint32_t lowKeyLength;
  uint8_t highKey[150]; /* ... and not above this one */
  uint32_t highKeyLength;
} tagNLMATCHPATTERN;

/* Given pattern and case flag, fills the keys and, without the case flag, lowers the pattern. Returns 0. */
typedef int32_t NL_CreateMatchPattern_Func(tagNLMATCHPATTERN* pattern);

/* ---- Dates, times and numbers ---- */

#define NL_NO_LONG INT32_MIN /* what no whole number gives; no decimal number gives the lowest double */

/* `start` and `matched` say where the value stands in the text; `matched` is 0 when there is none. */
typedef void NL_ParseDate_Func(const char* text, uint32_t length, uint32_t flags, int32_t* month,
                               int32_t* day, int32_t* year, uint32_t* start, uint32_t* matched);
typedef void NL_ParseTime_Func(const char* text, uint32_t length, uint32_t flags, int32_t* hour,
                               int32_t* minute, int32_t* second, uint32_t* start, uint32_t* matched);
typedef void NL_ParseLong_Func(const char* text, uint32_t length, uint32_t flags, int32_t* value,
                               uint32_t* start, uint32_t* matched);
typedef void NL_ParseDouble_Func(const char* text, uint32_t length, uint32_t flags, double* value,
                                 uint32_t* start, uint32_t* matched, uint32_t* decimals);

/* An index past the pictures gives an empty text. */
typedef void NL_RenderDate_Func(int32_t month, int32_t day, int32_t year, uint32_t picture, char* text,
                                uint32_t textSize);
typedef void NL_RenderTime_Func(int32_t hour, int32_t minute, int32_t second, uint32_t picture, char* text,
                                uint32_t textSize);
typedef void NL_RenderLong_Func(int32_t value, uint32_t picture, char* text, uint32_t textSize);
typedef void NL_RenderDouble_Func(double value, uint32_t picture, char* text, uint32_t textSize);

/* The pictures, such as "m/d/yy", that a user can choose from; an empty text behind the last one. The example
 * is a value that shows the picture well. */
typedef void NL_GetDatePictureString_Func(uint32_t picture, char* text, uint32_t textSize);
typedef void NL_GetTimePictureString_Func(uint32_t picture, char* text, uint32_t textSize);
typedef void NL_GetLongPictureString_Func(uint32_t picture, char* text, uint32_t textSize, int32_t* example);
typedef void NL_GetDoublePictureString_Func(uint32_t picture, char* text, uint32_t textSize, double* example);

/* Values of types that a module defines itself. These modules define none: no value is ever found, the whole
 * text counts as consumed, and every text is empty. */
typedef int32_t NL_UserValueProc(void* context, const void* value, uint32_t valueLength, uint32_t start,
                                 uint32_t sourceLength);
typedef int32_t NL_ParseUser_Func(NL_UserValueProc* proc, void* context, int32_t type, const char* text,
                                  uint32_t length, uint32_t flags, uint32_t* consumed);
typedef void NL_RenderUser_Func(int32_t type, const void* value, uint32_t valueLength, uint32_t picture,
                                char* text, uint32_t textSize);
typedef void NL_GetUserPictureString_Func(int32_t type, uint32_t picture, char* text, uint32_t textSize,
                                          void* example, uint32_t exampleSize, uint32_t* exampleLength);

/* ---- Query filter ---- */

/* Replaces the words inside the operators "stem" and "thesaurus" by what the dictionary gives for them. */
typedef int32_t NL_GetFilteredQuery_Func(const char* query, char** filtered, char* errorText,
                                         uint32_t errorTextSize);
typedef void NL_FreeFilteredQuery_Func(char* filtered);

/* How a query map shows an operator: `value` goes through, `options` are 7, or 10 for an operator of the
 * module, for which the result is nonzero. */
typedef int32_t NL_GetMapOptions_Func(const char* name, uint32_t value, uint32_t* valueOut,
                                      uint32_t* options);

/* ---- Dictionary ---- */

enum {
  NL_ASSOCIATION_SYNONYM = 0x3000,    /* meanings and their synonyms */
  NL_ASSOCIATION_INFLECTION = 0x6000, /* root and word forms */
  NL_ASSOCIATION_PLURAL = 0x9000,
  NL_ASSOCIATION_ALTERNATE = 0xC000,
  NL_ASSOCIATION_EQUIVALENT = 0xF000 /* the word itself */
};

/* Both are called once for each text; a result of 0 ends the list. */
typedef int32_t NL_SuggestionProc(void* context, const char* suggestion);
typedef int32_t NL_AssociationProc(void* context, const char* text, uint32_t type);

/* Counted. The user dictionary's path may be empty. */
typedef int32_t NL_InitDictionary_Func(const char* userDictionary, char* errorText, uint32_t errorTextSize);
typedef void NL_TerminateDictionary_Func(void);
typedef int32_t NL_CheckWord_Func(const char* word); /* 1: known, or nothing to check with */
typedef int32_t NL_AddWord_Func(const char* word);
typedef int32_t NL_RemoveWord_Func(const char* word);
typedef int32_t NL_AddAssociation_Func(const char* word, const char* text, uint32_t type);
typedef int32_t NL_RemoveAssociation_Func(const char* word, const char* text);
typedef void NL_GetSuggestions_Func(const char* word, void* context, NL_SuggestionProc* proc);
typedef void NL_GetAssociations_Func(const char* word, void* context, NL_AssociationProc* proc);

/* ---- What a module exports ---- */

NL_API NL_Init_Func NL_Init;
NL_API NL_Terminate_Func NL_Terminate;
NL_API NL_GetModuleInfo_Func NL_GetModuleInfo;
NL_API NL_EnumUserTypes_Func NL_EnumUserTypes;
NL_API NL_ParseText_Func NL_ParseText;
NL_API NL_ParseWord_Func NL_ParseWord;
NL_API NL_IsAlpha_Func NL_IsAlpha;
NL_API NL_IsUpper_Func NL_IsUpper;
NL_API NL_IsLower_Func NL_IsLower;
NL_API NL_IsSpace_Func NL_IsSpace;
NL_API NL_ToUpper_Func NL_ToUpper;
NL_API NL_ToLower_Func NL_ToLower;
NL_API NL_StrToUpper_Func NL_StrToUpper;
NL_API NL_StrToLower_Func NL_StrToLower;
NL_API NL_GetDefaultGoWordsTable_Func NL_GetDefaultGoWordsTable;
NL_API NL_ReleaseDefaultGoWordsTable_Func NL_ReleaseDefaultGoWordsTable;
NL_API NL_ConvertStringToSortKey_Func NL_ConvertStringToSortKey;
NL_API NL_ConvertSortKeyToString_Func NL_ConvertSortKeyToString;
NL_API NL_CreateMatchPattern_Func NL_CreateMatchPattern;
NL_API NL_ParseDate_Func NL_ParseDate;
NL_API NL_ParseTime_Func NL_ParseTime;
NL_API NL_ParseLong_Func NL_ParseLong;
NL_API NL_ParseDouble_Func NL_ParseDouble;
NL_API NL_ParseUser_Func NL_ParseUser;
NL_API NL_RenderDate_Func NL_RenderDate;
NL_API NL_RenderTime_Func NL_RenderTime;
NL_API NL_RenderLong_Func NL_RenderLong;
NL_API NL_RenderDouble_Func NL_RenderDouble;
NL_API NL_RenderUser_Func NL_RenderUser;
NL_API NL_GetDatePictureString_Func NL_GetDatePictureString;
NL_API NL_GetTimePictureString_Func NL_GetTimePictureString;
NL_API NL_GetLongPictureString_Func NL_GetLongPictureString;
NL_API NL_GetDoublePictureString_Func NL_GetDoublePictureString;
NL_API NL_GetUserPictureString_Func NL_GetUserPictureString;
NL_API NL_GetFilteredQuery_Func NL_GetFilteredQuery;
NL_API NL_FreeFilteredQuery_Func NL_FreeFilteredQuery;
NL_API NL_GetMapOptions_Func NL_GetMapOptions;
NL_API NL_InitDictionary_Func NL_InitDictionary;
NL_API NL_TerminateDictionary_Func NL_TerminateDictionary;
NL_API NL_CheckWord_Func NL_CheckWord;
NL_API NL_AddWord_Func NL_AddWord;
NL_API NL_RemoveWord_Func NL_RemoveWord;
NL_API NL_AddAssociation_Func NL_AddAssociation;
NL_API NL_RemoveAssociation_Func NL_RemoveAssociation;
NL_API NL_GetSuggestions_Func NL_GetSuggestions;
NL_API NL_GetAssociations_Func NL_GetAssociations;

/* The dictionary by itself, as the dictionary editor uses it. The same types as their NL_ namesakes. */
NL_API NL_InitDictionary_Func Dict_InitDictionary;
NL_API NL_TerminateDictionary_Func Dict_TerminateDictionary;
NL_API NL_CheckWord_Func Dict_CheckWord; /* 1: known; 0 also when the dictionary is not ready */
NL_API NL_AddWord_Func Dict_AddWord;
NL_API NL_RemoveWord_Func Dict_RemoveWord;
NL_API NL_AddAssociation_Func Dict_AddAssociation;
NL_API NL_RemoveAssociation_Func Dict_RemoveAssociation;
NL_API NL_GetSuggestions_Func Dict_GetSuggestions;
NL_API NL_GetAssociations_Func Dict_GetAssociations;

/* Registers the module under its name in the settings store: 0, or 1 when that cannot be written. */
NL_API int32_t DllRegisterServer(void);
NL_API int32_t DllUnregisterServer(void);

/* Called by the tool framework for every library that it finds: registers the module, which brings no tools.
 */
NL_API int32_t BrixaTools_RegisterA(void* session, void* window, const char* library, void* registerTools);

#ifdef __cplusplus
}

static_assert(sizeof(tagNLMATCHPATTERN) == 368);
#endif

#endif
