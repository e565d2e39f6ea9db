// The records that the framework and its tools share: sessions, positions, file lists, and what a tool hands
// back when it starts. They belong to the framework; a tool reads them.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>

#include "filters/kit/blocks.h"
#include "uikit/base/key.h"

namespace uikit {
class ResourceModule;
}
namespace platform {
class FileTransaction;
}
struct tagTAVSESSION;
struct tagFLTOPTREAD;
struct tagFLTLINK;

constexpr uint32_t FLT_VERSION = 0x0404;

// The types of tools. Each is a key of the settings and the first word of its entry points.
constexpr char FLTTYPE_FROM[] = "FromFlt", FLTTYPE_TO[] = "ToFlt", FLTTYPE_CHAIN[] = "ChainFlt",
               FLTTYPE_TRANSFORM[] = "Transform", FLTTYPE_STEP[] = "Step";

// ---- Messages and progress

enum FLTPOSTYPE : uint32_t {
  FLTPOS_NONE,
  FLTPOS_TEXT,
  FLTPOS_TEMPLATE,
  FLTPOS_LINE,
  FLTPOS_OFFSET,
  FLTPOS_RECORD
};

// A place in the input. Templates know %L, %C, %R, %I, %O, %F (the file's name) and %P (its path).
struct tagFLTPOSINFO {
  uint32_t size = sizeof(tagFLTPOSINFO);
  FLTPOSTYPE kind = FLTPOS_NONE;
  const char* file = nullptr;
  uint32_t line = 0, column = 0, record = 0, item = 0;
  const char* text = nullptr;         // or the template
  const char* programLink = nullptr;  // the template of a command that shows the place
  uint64_t offset = 0;
  uint32_t percent = 0;  // of the file; above 100: as the status code's number says
};

enum FLTLOGTYPE : uint32_t {
  FLTLOG_PLAIN,
  FLTLOG_FAILURE,
  FLTLOG_ERROR,
  FLTLOG_WARNING,
  FLTLOG_NOTICE,
  FLTLOG_DEBUG,
  FLTLOG_WITH_CARET,
  FLTLOG_ALL = 9,
  FLTLOG_SOURCE = 100,  // the text is the file of the messages that follow
  FLTLOG_CARET = 106,
};
enum FLTSTATUSRET : int32_t { FLTSTATUS_STOP, FLTSTATUS_CONTINUE };

// The text is null for a message that is only counted.
using FLTLOGPROC = void (*)(void* context, const char* text, FLTLOGTYPE type);
// The file is null while it stays the same.
using FLTSTATUSPROC = FLTSTATUSRET (*)(void* context, uint32_t overall, uint32_t filePercent,
                                       const char* file, const char* position);

class CLogMessage {
 public:
  // Of the classes FLTLOG_FAILURE to FLTLOG_DEBUG, shown or not.
  virtual uint32_t GetCount(FLTLOGTYPE type) const = 0;
  virtual void ResetCounts() = 0;
  virtual uint32_t GetHighestClass() const = 0;
  // 1 to 9; other values change nothing.
  virtual void SetHighestClass(uint32_t highest) = 0;
  // The code that stands before each message in a report infobase.
  virtual void SetPreMessageTfCode(TFCODE code) = 0;

 protected:
  ~CLogMessage() = default;
};

// ---- Builds

enum STEPIOTYPE : uint32_t {
  STEPIO_NONE,
  STEPIO_INFOBASE,
  STEPIO_FILE,
  STEPIO_INTERMEDIATE,
  STEPIO_SOURCES,
  STEPIO_VALIDATION,
};
using STEPBUILDTYPE = uint32_t;  // the application's own

enum : uint32_t { FLTNODE_RELATIVE = 1 };  // to the list's directory
struct tagFLTFILENODE {
  uint32_t flags = 0;
  const char* file = nullptr;
  const char* tool = nullptr;
  const char* options = nullptr;
  const tagFLTFILENODE* next = nullptr;
};
struct tagFLTFILELIST {
  uint32_t version = FLT_VERSION;
  STEPIOTYPE kind = STEPIO_NONE;
  const char* directory = nullptr;
  const tagFLTFILENODE* first = nullptr;
};

enum : uint32_t { FLTBUILD_PASSPHRASE = 4, FLTBUILD_MASTER = 8, FLTBUILD_ALL = 63 };
// The application's; steps and their pages change it.
struct _FLTBUILDINFO {
  uint32_t size = sizeof(_FLTBUILDINFO);
  uint32_t capabilities = 0;  // what they may change
  uint32_t changes = 0;       // what they have changed
  std::string title;          // empty: as the sources say
  std::string passPhrase;
  std::string master, masterPassPhrase;
  std::string validatorDirectory;
};

// ---- Sessions

enum : uint32_t { FLTDELETE_NEVER, FLTDELETE_ALWAYS, FLTDELETE_WHEN_ASKED };

struct tagTOOLSESSION {
  tagTAVSESSION* manager = nullptr;  // may be null
  const uikit::ResourceModule* resources = nullptr;
  uikit::Key tools{uikit::KeyRoot::kBoth, "Software\\Brixa\\4\\Tools"};

  // Filters log through `Messages` (messages.h).
  void (*log)(tagTOOLSESSION*, const tagFLTPOSINFO*, const char* text, uintptr_t, uintptr_t) = nullptr;
  CLogMessage* logObject = nullptr;  // null while no log is registered
  flt::CodeSink report;              // codes for the log itself
  // What a tool that fails knows of the cause, such as the manager's text. Unless the tool has logged a
  // failure of its own, the framework's message gives this in place of the result's text.
  std::string reason;
  FLTSTATUSPROC status = nullptr;
  void* statusContext = nullptr;
  uint32_t overallPercent = 0;  // the percent that it heard last

  // Of the step that runs.
  tagFLTOPTREAD* stepOptions = nullptr;
  const char* stepOptionString = nullptr;
  uint32_t stepType = 0;
  _FLTBUILDINFO* buildInfo = nullptr;  // stays after the step; the application sets it for option sheets
  STEPIOTYPE listKind = STEPIO_NONE;   // of the list that is being parsed
  uint32_t autoDelete = FLTDELETE_WHEN_ASKED;

  // What a tool keeps under this name until the session ends, such as loaded handlers. It is made on first
  // use.
  template <typename T>
  T& GetOrCreate(const std::string& name) {
    std::shared_ptr<void>& thing = keptObjects[name];
    if (!thing) thing = std::make_shared<T>();
    return *static_cast<T*>(thing.get());
  }
  std::map<std::string, std::shared_ptr<void>> keptObjects;
};

enum FLTSESSIONKIND : uint32_t { FLTSESSION_IMPORT = 1, FLTSESSION_EXPORT, FLTSESSION_CONVERSION };

// What becomes of an output when it is closed.
enum FLTOUTCOME : uint32_t {
  FLTOUTCOME_REPLACES_OLD,     // of the old file
  FLTOUTCOME_DISCARDED,        // the source could not be read, or the user has stopped it
  FLTOUTCOME_KEPT_SEPARATELY,  // it lacks what a damaged source has lost, and may be all that is left
};

// One of several that are read into one output.
struct tagFLTSOURCE {
  std::string tool, file;
};

// A document that is read into the output, or will be.
struct tagFLTDOCUMENT {
  std::string name;  // of its place, for links from other documents
  bool isRead = false;
  bool hasDestinations = true;  // for links into it
};

struct tagFLTSESSION {
  uint32_t version = FLT_VERSION;
  FLTSESSIONKIND kind = FLTSESSION_CONVERSION;
  tagTOOLSESSION* tool = nullptr;
  void (*log)(tagFLTSESSION*, const tagFLTPOSINFO*, const char* text, uintptr_t, uintptr_t) = nullptr;
  flt::CodeSink sink;  // the framework's own: includes and status

  std::string toName;  // empty in an import session
  tagFLTOPTREAD* toOptions = nullptr;
  tagFLTOPTREAD* fromOptions = nullptr;  // of the filter that is parsing
  tagFLTLINK* from = nullptr;            // that filter, which is asked for positions

  int32_t outputCounter = -1;
  std::string outputName;  // as it was asked for: an output with transforms is written under another name
  platform::FileTransaction* draft =
      nullptr;  // where the output is written until it is complete; may be null
  FLTOUTCOME outcome = FLTOUTCOME_REPLACES_OLD;  // whoever reads the source says so
  std::string keptOutputFolder;                  // the folder of an output that has stayed beside its place
  int32_t parseDepth = -1;                       // 0 in a source, more in what it includes
  uint32_t statusInterval = 400;
  bool resendsDefinitions = false;                            // for each of several outputs
  std::vector<tagFLTSOURCE> sources;                          // empty while there is only one
  std::unordered_map<std::string, tagFLTDOCUMENT> documents;  // by their addresses; their readers add them
};

// ---- What the entry points of a filter fill in. entry_points.h does that.

enum : uint32_t { FLTMODE_NAME, FLTMODE_STREAM };  // a file is a const char*, or an IZRStream*

enum FLTREQUEST : uint32_t {
  FLTREQUEST_POSITION = 2001,       // tagFLTPOSINFO* to fill
  FLTREQUEST_OUTPUT_OPENED = 2003,  // its name, or null
  FLTREQUEST_OUTPUT_CLOSING = 2004,
  FLTREQUEST_RESEND_DEFINITIONS = 2005,
  FLTREQUEST_RESET = 2006,  // tagTAV*
};

struct tagFLTFROMINFO {
  uint32_t size = sizeof(tagFLTFROMINFO);
  void* instance = nullptr;
  void (*end)(void* instance) = nullptr;
  int32_t (*parse)(void* instance, void* file, TFCODEPROC next, void* nextContext) = nullptr;
  uint32_t mode = FLTMODE_NAME;
  int32_t (*request)(void* instance, FLTREQUEST request, void* data, uintptr_t number) = nullptr;
};

struct tagFLTTOINFO {
  uint32_t size = sizeof(tagFLTTOINFO);
  void* instance = nullptr;
  void (*end)(void* instance) = nullptr;
  int32_t (*open)(void* instance, void* file) = nullptr;
  uint32_t mode = FLTMODE_NAME;
  TFCODEPROC write = nullptr;
  int32_t (*close)(void* instance) = nullptr;
};

struct tagFLTCHAININFO {
  uint32_t size = sizeof(tagFLTCHAININFO);
  void* instance = nullptr;
  void (*end)(void* instance) = nullptr;
  TFCODEPROC write = nullptr;
};

enum ISMYFILE : int32_t { ISMYFILE_NO, ISMYFILE_YES, ISMYFILE_UNDECIDED, ISMYFILE_UNKNOWN };

enum TAVFLT_SCHEME : uint32_t {
  TAVFLT_SCHEME_NONE,
  TAVFLT_SCHEME_FILE,
  TAVFLT_SCHEME_HTTP,
  TAVFLT_SCHEME_HTTPS,
  TAVFLT_SCHEME_FTP,
  TAVFLT_SCHEME_GOPHER,
  TAVFLT_SCHEME_OTHER,
};
enum TAVFLT_MIME : uint32_t {
  TAVFLT_MIME_NONE,
  TAVFLT_MIME_APPLICATION,
  TAVFLT_MIME_AUDIO,
  TAVFLT_MIME_IMAGE,
  TAVFLT_MIME_TEXT,
  TAVFLT_MIME_VIDEO,
  TAVFLT_MIME_OTHER,
};
struct tagTAVFLT_FILE_INFO {
  struct {
    uint16_t year, month, weekday, day, hour, minute, second, millisecond;
  } modified;
  uint32_t size;
  TAVFLT_SCHEME scheme;
  TAVFLT_MIME mime;
};
static_assert(sizeof(tagTAVFLT_FILE_INFO) == 28);

// ---- Registration

namespace flt {
// A text, or the number of one in the framework's resource module.
struct TextOrNumber {
  constexpr TextOrNumber(const char* text = nullptr) : text(text) {}
  constexpr TextOrNumber(int number) : number(static_cast<uint32_t>(number)) {}
  constexpr TextOrNumber(uint32_t number) : number(number) {}

  const char* text = nullptr;
  uint32_t number = 0;
};
}  // namespace flt

struct tagFLTREGISTERTOOL {
  const char* type = nullptr;
  const char* name = nullptr;     // "Base::Variant" shares the entry points of "Base"
  const char* postfix = nullptr;  // of the entry points; null: the name
  flt::TextOrNumber displayName;
  flt::TextOrNumber patterns;
  const char* options = nullptr;      // an option string, entries for "Options", or the name of an .INI file
  const char* moreOptions = nullptr;  // an option string
};

using FLTREGISTERPROC = int32_t (*)(tagTOOLSESSION* tool, void* window, const char* library, uint32_t version,
                                    uint32_t count, const tagFLTREGISTERTOOL* tools);
