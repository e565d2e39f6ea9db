/* The interface of a language module: words, sort keys, dates and numbers, query filter and dictionary.

   Programs load these modules by name instead of linking with them. For each function NL_X, there is a
   function type NL_X_Func that can be used for this:

      NL_ParseText_Func* parseText = (NL_ParseText_Func*)dlsym(module, "NL_ParseText");

   Text is Windows-1252. If its length isn't specified, it ends with a NUL. Lengths and offsets are in bytes.
   Functions that write text to a buffer truncate it to the size of the buffer - 1, and always add a NUL.
   Between NL_Init and the corresponding NL_Terminate, any number of threads can call the module. */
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

/* Result codes. After an error, functions with a parameter `errorText` write a message to this buffer. */
enum {
  NL_OK = 0,
  NL_FILTER_FAILED = 2, /* NL_GetFilteredQuery: the query is invalid, or there is no dictionary */
  NL_OUT_OF_MEMORY = 3,
  NL_NOT_FOUND = 4,            /* a table or the chained module is missing */
  NL_DICTIONARY_NOT_READY = 5, /* not started, or its file can't be written; `errno` contains the reason */
  NL_DICTIONARY_REFUSED = 6,   /* the word, or the file with the words, is invalid */
  NL_DICTIONARY_FULL = 7,
  NL_DICTIONARY_NO_ENTRY = 8
};

/* ---- Start and stop ---- */

/* Starts the module. Call NL_Terminate once for each successful call. The first call creates the tables.
   Returns NL_OK or an error code. */
typedef int32_t NL_Init_Func(char* errorText, uint32_t errorTextSize, uintptr_t reserved);
typedef void NL_Terminate_Func(void);

/* Returns the module's name in infobases and in the settings, its locale and its code page. This function can
   be called before NL_Init. Each output may be null. */
typedef void NL_GetModuleInfo_Func(char* name, uint32_t nameSize, uint32_t* localeId, uint32_t* codePage);

/* Does nothing, because the modules don't define their own types of values. */
typedef void NL_EnumUserTypes_Func(void* proc, void* context);

/* ---- Words ---- */

/* How a text is parsed. */
enum {
  NL_COMPLETE = 1, /* the text ends here, so a word or value at its end is complete */

  /* Words */
  NL_QUERY = 4,     /* words can contain wildcards, and equivalent spellings are sent, too */
  NL_STOPWORDS = 8, /* check for each word whether it is a stop word */
  NL_BACKWARD = 16, /* NL_ParseWord: the text is before the pointer, which points to its last character */
  NL_STOPWORD = 64, /* passed to NL_WordProc if the word is a stop word */

  /* Dates, times and numbers */
  NL_FROM_START = 2,       /* a value can be at the start of the text; otherwise only after a blank or a
                              bracket */
  NL_WILDCARDS = 4,        /* a sequence of wildcards can replace any part of a value, which is then -1 */
  NL_YEARS_FROM_2000 = 32, /* two-digit years 0 to 49 are 2000 to 2049 */
  NL_EXACT_GROUPS = 128    /* a number isn't recognized if its separators don't divide it into groups of three
                              digits, as in "99,95" */
};

/* In query words and match patterns, these two bytes replace "?" and "*". */
enum { NL_ANY_CHARACTER = 2, NL_ANY_RUN = 3 };

/* Receives one word. `start` and `sourceLength` are its position and length in the text. `word` is valid only
   during the call. It can also be an equivalent spelling, which then has the same number as the word in the
   text. `span` is always 1. Returns 0 to continue. Any other result ends the parse. */
typedef int32_t NL_WordProc(void* context, const char* word, uint32_t length, uint32_t start,
                            uint32_t sourceLength, uint32_t number, uint32_t span, uint32_t flags);

/* Sends each word of the text to `proc`. Returns 0, or the result of `proc` that ended the parse. If a text
   is available only in parts, call this function for each part, and set NL_COMPLETE only for the last one.
   Each part must begin at the position `resume` that was returned for the previous one. */
typedef int32_t NL_ParseText_Func(NL_WordProc* proc, void* context, const char* text, uint32_t length,
                                  uint32_t flags, uint32_t* resume, uint32_t* count);

/* Finds one word. `wordStart` is the distance from `text` to the nearest character of the word. `wordLength`
   is 0 if there is no word, or if it is not known where the word ends. */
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

/* Returns the most common words of the language, beginning with the most frequent one. Each word ends with a
   NUL, and an empty word ends the list. The list is valid until NL_Terminate is called. */
typedef int32_t NL_GetDefaultGoWordsTable_Func(const char** table, char* errorText, uint32_t errorTextSize);
typedef void NL_ReleaseDefaultGoWordsTable_Func(void);

/* ---- Sort keys ---- */

/* Creates the sort key of a text. Keys are compared byte by byte, and if one key is the beginning of another,
   the shorter one comes first. Every infobase contains such keys, so they must never change. If `withCase` is
   nonzero, capitals and lowercase letters have different keys. If the key doesn't fit into the buffer, the
   function returns the key for the longest prefix of the text whose key fits. */
typedef void NL_ConvertStringToSortKey_Func(const char* text, uint32_t length, int32_t withCase, uint8_t* key,
                                            uint32_t keySize, uint32_t* keyLength);
/* Converts a sort key back to text, and returns the length of the text. */
typedef uint32_t NL_ConvertSortKeyToString_Func(const uint8_t* key, uint32_t keyLength, int32_t withCase,
                                                char* text, uint32_t textSize);

typedef struct tagNLMATCHPATTERN {
  char pattern[52]; /* at most 49 characters, which can be wildcards, and a NUL */
  uint32_t withCase;
  uint8_t lowKey[150]; /* words with a lower key than this don't match */
  uint32_t lowKeyLength;
  uint8_t highKey[150]; /* words with a higher key than this don't match */
  uint32_t highKeyLength;
} tagNLMATCHPATTERN;

/* Sets the keys for a pattern. If `withCase` is 0, also changes the pattern to lowercase. Returns 0. */
typedef int32_t NL_CreateMatchPattern_Func(tagNLMATCHPATTERN* pattern);

/* ---- Dates, times and numbers ---- */

/* The result of NL_ParseLong if there is no integer. For decimal numbers, it is the lowest double. */
#define NL_NO_LONG INT32_MIN

/* `start` and `matched` are the position and the length of the value in the text. If there is no value,
   `matched` is 0. */
typedef void NL_ParseDate_Func(const char* text, uint32_t length, uint32_t flags, int32_t* month,
                               int32_t* day, int32_t* year, uint32_t* start, uint32_t* matched);
typedef void NL_ParseTime_Func(const char* text, uint32_t length, uint32_t flags, int32_t* hour,
                               int32_t* minute, int32_t* second, uint32_t* start, uint32_t* matched);
typedef void NL_ParseLong_Func(const char* text, uint32_t length, uint32_t flags, int32_t* value,
                               uint32_t* start, uint32_t* matched);
typedef void NL_ParseDouble_Func(const char* text, uint32_t length, uint32_t flags, double* value,
                                 uint32_t* start, uint32_t* matched, uint32_t* decimals);

/* Reports whether a query can contain this text before a value because it doesn't change the value's meaning,
   such as "on Sunday," or "EUR". If `canBePlace` is nonzero, the text can also begin with the name of a place
   and a comma, such as "Berlin," in a letterhead. */
typedef int32_t NL_CanPrecedeValue_Func(const char* text, uint32_t length, int32_t canBePlace);

/* Reports whether the text is a currency, such as "EUR". Queries can contain it after a number. */
typedef int32_t NL_IsCurrency_Func(const char* text, uint32_t length);

/* If there is no picture with this number, the text is empty. */
typedef void NL_RenderDate_Func(int32_t month, int32_t day, int32_t year, uint32_t picture, char* text,
                                uint32_t textSize);
typedef void NL_RenderTime_Func(int32_t hour, int32_t minute, int32_t second, uint32_t picture, char* text,
                                uint32_t textSize);
typedef void NL_RenderLong_Func(int32_t value, uint32_t picture, char* text, uint32_t textSize);
typedef void NL_RenderDouble_Func(double value, uint32_t picture, char* text, uint32_t textSize);

/* Return the formats ("pictures") from which a user can choose, such as "m/d/yy". After the last one, the
   text is empty. `example` is a value that illustrates the format. */
typedef void NL_GetDatePictureString_Func(uint32_t picture, char* text, uint32_t textSize);
typedef void NL_GetTimePictureString_Func(uint32_t picture, char* text, uint32_t textSize);
typedef void NL_GetLongPictureString_Func(uint32_t picture, char* text, uint32_t textSize, int32_t* example);
typedef void NL_GetDoublePictureString_Func(uint32_t picture, char* text, uint32_t textSize, double* example);

/* Functions for field types that a module defines itself. The current modules don't define any. Therefore, no
   value is ever found, `consumed` is the length of the whole text, and all returned texts are empty. */
typedef int32_t NL_UserValueProc(void* context, const void* value, uint32_t valueLength, uint32_t start,
                                 uint32_t sourceLength);
typedef int32_t NL_ParseUser_Func(NL_UserValueProc* proc, void* context, int32_t type, const char* text,
                                  uint32_t length, uint32_t flags, uint32_t* consumed);
typedef void NL_RenderUser_Func(int32_t type, const void* value, uint32_t valueLength, uint32_t picture,
                                char* text, uint32_t textSize);
typedef void NL_GetUserPictureString_Func(int32_t type, uint32_t picture, char* text, uint32_t textSize,
                                          void* example, uint32_t exampleSize, uint32_t* exampleLength);

/* ---- Query filter ---- */

/* Replaces each word in the operators "stem" and "thesaurus" with the words that the dictionary contains for
   it. */
typedef int32_t NL_GetFilteredQuery_Func(const char* query, char** filtered, char* errorText,
                                         uint32_t errorTextSize);
typedef void NL_FreeFilteredQuery_Func(char* filtered);

/* Returns how an operator is displayed in a query map. `valueOut` receives `value`. `options` receives 10 for
   an operator of this module, and 7 for any other. Returns nonzero for an operator of this module. */
typedef int32_t NL_GetMapOptions_Func(const char* name, uint32_t value, uint32_t* valueOut,
                                      uint32_t* options);

/* ---- Dictionary ---- */

enum {
  NL_ASSOCIATION_SYNONYM = 0x3000,    /* synonyms of the word, grouped by meaning */
  NL_ASSOCIATION_INFLECTION = 0x6000, /* root and forms of the word */
  NL_ASSOCIATION_PLURAL = 0x9000,
  NL_ASSOCIATION_ALTERNATE = 0xC000,
  NL_ASSOCIATION_EQUIVALENT = 0xF000 /* the word itself */
};

/* Callbacks that receive one suggestion or association at a time. They can end the list by returning 0. */
typedef int32_t NL_SuggestionProc(void* context, const char* suggestion);
typedef int32_t NL_AssociationProc(void* context, const char* text, uint32_t type);

/* Starts the dictionary. Call NL_TerminateDictionary once for each successful call. The path of the user's
   dictionary may be empty. */
typedef int32_t NL_InitDictionary_Func(const char* userDictionary, char* errorText, uint32_t errorTextSize);
typedef void NL_TerminateDictionary_Func(void);
/* Returns 1 if the word is known, or if there is no dictionary. */
typedef int32_t NL_CheckWord_Func(const char* word);
typedef int32_t NL_AddWord_Func(const char* word);
typedef int32_t NL_RemoveWord_Func(const char* word);
typedef int32_t NL_AddAssociation_Func(const char* word, const char* text, uint32_t type);
typedef int32_t NL_RemoveAssociation_Func(const char* word, const char* text);
typedef void NL_GetSuggestions_Func(const char* word, void* context, NL_SuggestionProc* proc);
typedef void NL_GetAssociations_Func(const char* word, void* context, NL_AssociationProc* proc);
typedef void NL_PostponeSaving_Func(void);
typedef int32_t NL_SaveAssociations_Func(void);

/* ---- Exported functions ---- */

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
NL_API NL_CanPrecedeValue_Func NL_CanPrecedeValue;
NL_API NL_IsCurrency_Func NL_IsCurrency;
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

/* Functions that use the dictionary directly, for dictionary editors. They have the same types as the
   corresponding NL_ functions. Dict_CheckWord also returns 0 if the dictionary isn't ready. */
NL_API NL_InitDictionary_Func Dict_InitDictionary;
NL_API NL_TerminateDictionary_Func Dict_TerminateDictionary;
NL_API NL_CheckWord_Func Dict_CheckWord;
NL_API NL_AddWord_Func Dict_AddWord;
NL_API NL_RemoveWord_Func Dict_RemoveWord;
NL_API NL_AddAssociation_Func Dict_AddAssociation;
NL_API NL_RemoveAssociation_Func Dict_RemoveAssociation;
NL_API NL_GetSuggestions_Func Dict_GetSuggestions;
NL_API NL_GetAssociations_Func Dict_GetAssociations;
/* To change thousands of associations quickly, call Dict_PostponeSaving first, and Dict_SaveAssociations
   after the last change. The changes are then saved at once. */
NL_API NL_PostponeSaving_Func Dict_PostponeSaving;
NL_API NL_SaveAssociations_Func Dict_SaveAssociations;

/* Registers the module under its name in the settings. Returns 0, or 1 if the settings can't be written. */
NL_API int32_t DllRegisterServer(void);
NL_API int32_t DllUnregisterServer(void);

/* The framework for tools calls this function in each library that it finds. The function only registers the
   module, because it doesn't contain any tools. */
NL_API int32_t BrixaTools_RegisterA(void* session, void* window, const char* library, void* registerTools);

#ifdef __cplusplus
}

static_assert(sizeof(tagNLMATCHPATTERN) == 368);
#endif

#endif
