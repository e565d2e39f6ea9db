// Structs that the framework shares with its tools: sessions, positions in files, lists of files, and the
// information that a tool returns when it starts. Tools may read the structs, but only the framework changes
// them.
#pragma once

#include <cstdint>
#include <functional>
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

// The types of tools. Each type is a key in the settings and the first part of the names of the functions
// that a tool exports.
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

// A position in the input. If its kind is FLTPOS_TEMPLATE, `text` may contain the placeholders %L (line), %C
// (column), %R (record), %I (item), %O (offset), %F (file name) and %P (path).
struct tagFLTPOSINFO {
  uint32_t size = sizeof(tagFLTPOSINFO);
  FLTPOSTYPE kind = FLTPOS_NONE;
  const char* file = nullptr;
  uint32_t line = 0, column = 0, record = 0, item = 0;
  const char* text = nullptr;         // the position as text, or a template for it
  const char* programLink = nullptr;  // template for a command that opens the input at this position
  uint64_t offset = 0;
  // Percentage of the file that has been read; if above 100, the number argument of TF_STATUS_UPDATE is used
  // instead.
  uint32_t percent = 0;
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
  // The text isn't a message, but the name of the file that the following messages are about.
  FLTLOG_SOURCE = 100,
  FLTLOG_CARET = 106,
};
enum FLTSTATUSRET : int32_t { FLTSTATUS_STOP, FLTSTATUS_CONTINUE };

// `text` is null if a message is only counted and not displayed.
using FLTLOGPROC = void (*)(void* context, const char* text, FLTLOGTYPE type);
// `file` is null if it hasn't changed since the last call.
using FLTSTATUSPROC = FLTSTATUSRET (*)(void* context, uint32_t overall, uint32_t filePercent,
                                       const char* file, const char* position);

class CLogMessage {
 public:
  // Returns the number of messages of a type from FLTLOG_FAILURE to FLTLOG_DEBUG, including those that were
  // not displayed.
  virtual uint32_t GetCount(FLTLOGTYPE type) const = 0;
  virtual void ResetCounts() = 0;
  virtual uint32_t GetHighestClass() const = 0;
  // Sets the highest FLTLOGTYPE that is displayed. Valid values are 1 to 9; others are ignored.
  virtual void SetHighestClass(uint32_t highestClass) = 0;
  // Sets the code that is written before each message if the log is an infobase.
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
using STEPBUILDTYPE = uint32_t;  // defined by the application

enum : uint32_t { FLTNODE_RELATIVE = 1 };  // The path is relative to tagFLTFILELIST::directory.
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
// Settings of a build. The struct belongs to the application, but build steps and their option pages can
// change it.
struct _FLTBUILDINFO {
  uint32_t size = sizeof(_FLTBUILDINFO);
  uint32_t capabilities = 0;  // FLTBUILD_* flags: what steps and option pages may change
  uint32_t changes = 0;       // FLTBUILD_* flags: what they have changed
  std::string title;          // if empty, the title comes from the sources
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

  // Logs a message. `text` must begin with a header that contains the source, the number and the flags of the
  // message, such as "@Recipes:2001,IP; " (see messages.h). Otherwise, the message isn't shown to the user.
  // The last two arguments replace the placeholders in `text`. Filters in this source tree use the class
  // Messages instead.
  void (*log)(tagTOOLSESSION*, const tagFLTPOSINFO*, const char* text, uintptr_t, uintptr_t) = nullptr;
  CLogMessage* logObject = nullptr;  // null if no log is registered
  flt::CodeSink report;              // receives codes that tools write directly to the log
  // The reason why a tool failed, such as an error message from the manager. If the tool hasn't logged a
  // failure itself, the framework logs one with this reason. If the reason is empty, the log contains the
  // general message for the error code.
  std::string reason;
  FLTSTATUSPROC status = nullptr;
  void* statusContext = nullptr;
  uint32_t overallPercent = 0;  // value that was last passed to `status`

  // The following members describe the build step that is currently running.
  tagFLTOPTREAD* stepOptions = nullptr;
  const char* stepOptionString = nullptr;
  uint32_t stepType = 0;
  // The settings of the current build. Unlike the members above, this one remains set after the step has
  // ended. Before an application shows option pages, it must set this member itself.
  _FLTBUILDINFO* buildInfo = nullptr;
  STEPIOTYPE listKind = STEPIO_NONE;  // type of the file list that is currently being processed
  uint32_t autoDelete = FLTDELETE_WHEN_ASKED;

  // Returns an object that a tool needs until the end of the session, such as loaded object handlers. The
  // object is created when this function is first called with its name.
  template <typename T>
  T& GetOrCreate(const std::string& name) {
    std::shared_ptr<void>& thing = keptObjects[name];
    if (!thing) thing = std::make_shared<T>();
    return *static_cast<T*>(thing.get());
  }
  std::map<std::string, std::shared_ptr<void>> keptObjects;
};

enum FLTSESSIONKIND : uint32_t { FLTSESSION_IMPORT = 1, FLTSESSION_EXPORT, FLTSESSION_CONVERSION };

// What happens to an output when it is closed.
enum FLTOUTCOME : uint32_t {
  FLTOUTCOME_REPLACES_OLD,  // It replaces the old file.
  FLTOUTCOME_DISCARDED,     // It is deleted, because the source could not be read or the user has canceled.
  // The source is damaged and the output incomplete. It is saved in a separate folder, because it may be all
  // that is left.
  FLTOUTCOME_KEPT_SEPARATELY,
};

// One of several sources that are combined into a single output.
struct tagFLTSOURCE {
  std::string tool, file;
};

// A document that is, or will be, part of the output.
struct tagFLTDOCUMENT {
  std::string name;  // name of its jump destination, for links from other documents
  bool isRead = false;
  bool hasDestinations = true;  // whether links can lead to positions inside the document
};

struct tagFLTSESSION {
  uint32_t version = FLT_VERSION;
  FLTSESSIONKIND kind = FLTSESSION_CONVERSION;
  tagTOOLSESSION* tool = nullptr;
  // Like tagTOOLSESSION::log, but messages with the flag P show the reader's current position.
  void (*log)(tagFLTSESSION*, const tagFLTPOSINFO*, const char* text, uintptr_t, uintptr_t) = nullptr;
  flt::CodeSink sink;  // receives codes for the framework, especially included files and progress

  std::string toName;  // name of the writer; empty in an import session
  tagFLTOPTREAD* toOptions = nullptr;
  tagFLTOPTREAD* fromOptions = nullptr;  // options of the filter that is currently reading
  tagFLTLINK* from = nullptr;  // the filter that is currently reading, which provides positions for messages

  int32_t outputCounter = -1;
  // The requested path. If the output is transformed after it has been written, it is first written to
  // another path.
  std::string outputName;
  // manages the temporary files to which the output is written until it is complete; may be null
  platform::FileTransaction* draft = nullptr;
  FLTOUTCOME outcome = FLTOUTCOME_REPLACES_OLD;  // set by the code that reads the source
  // Folder in which an incomplete output was saved; see FLTOUTCOME_KEPT_SEPARATELY.
  std::string keptOutputFolder;
  int32_t parseDepth = -1;  // -1 while no file is being read, 0 in a source, and 1 or more in files that the
                            // source includes
  uint32_t statusInterval = 400;
  bool resendsDefinitions = false;    // whether definitions are sent again for each part of a split output
  std::vector<tagFLTSOURCE> sources;  // empty if there is only one source
  // The key is the address of the document, such as its URL. The filters that read documents add these
  // entries.
  std::unordered_map<std::string, tagFLTDOCUMENT> documents;
  // Reports whether records can have a level that the reader has defined. New levels can't be added to an
  // infobase while other users have it open. Empty if the output accepts all levels.
  std::function<bool(const char* level)> acceptsLevel;
  // Logs an error and returns its code if records can't have this level at the moment. Unlike `acceptsLevel`,
  // doesn't create any levels, so it can be called before a long download. Empty if the output accepts all
  // levels.
  std::function<int32_t(const char* level)> checkLevel;
};

// ---- Information that a filter returns when it starts. The functions in entry_point_macros.h fill it in.

// Type of the `file` argument of a filter's functions: const char* with the path, or IZRStream*.
enum : uint32_t { FLTMODE_NAME, FLTMODE_STREAM };

enum FLTREQUEST : uint32_t {
  FLTREQUEST_POSITION = 2001,       // data: tagFLTPOSINFO* to fill in
  FLTREQUEST_OUTPUT_OPENED = 2003,  // data: name of the output, or null
  FLTREQUEST_OUTPUT_CLOSING = 2004,
  FLTREQUEST_RESEND_DEFINITIONS = 2005,
  FLTREQUEST_RESET = 2006,  // data: tagTAV*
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
// A string, or the ID of a string in the framework's resources.
struct TextOrNumber {
  constexpr TextOrNumber(const char* text = nullptr) : text(text) {}
  constexpr TextOrNumber(int number) : number(static_cast<uint32_t>(number)) {}
  constexpr TextOrNumber(uint32_t number) : number(number) {}

  const char* text = nullptr;
  uint32_t number = 0;
};
}  // namespace flt

// All strings are in Windows-1252.
struct tagFLTREGISTERTOOL {
  const char* type = nullptr;
  const char* name = nullptr;  // A variant such as "Base::Variant" uses the same functions as "Base".
  // Last part of the names of the exported functions; if null, the name of the tool is used.
  const char* postfix = nullptr;
  flt::TextOrNumber displayName;
  flt::TextOrNumber patterns;
  // Options of the tool with their default values: a list such as "Pictures=1; Size=12", an option string
  // such as "{Options: Pictures=1; Size=12}", or the name of an .INI file. Tools read these options with the
  // functions in options.h. To change an option of a third-party filter, users add a line to
  // ~/.config/brixa/user.txt:
  //
  //   Software/Brixa/4/Tools/FromFlt/Recipes/Options/*Pictures = 0
  const char* options = nullptr;
  const char* moreOptions = nullptr;  // more defaults, as an option string; values in `options` take
                                      // precedence
};

using FLTREGISTERPROC = int32_t (*)(tagTOOLSESSION* tool, void* window, const char* library, uint32_t version,
                                    uint32_t count, const tagFLTREGISTERTOOL* tools);
