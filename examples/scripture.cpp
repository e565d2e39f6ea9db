// Usage: scripture INFOBASE [QUERY]
//
// Finds verses of the King James Bible, with the same query language as the reader. When started for the
// first time, it creates the infobase from the output of the command "bible", and a shadow, which is a
// separate file for the reader's notes. If no query is given, it reads queries from the terminal, one per
// line, and shows ten hits at a time. If the query is "--make", it only creates the two files. If the
// infobase is older than the suite, it is then replaced with a new edition.
#include <sys/ioctl.h>
#include <unistd.h>

#include <chrono>
#include <iomanip>
#include <iostream>
#include <memory>
#include <stdexcept>
#include <string>

#include "examples/bible.h"
#include "platform/code_page.h"
#include "query/component.h"

namespace {

const bool isTerminal = isatty(STDOUT_FILENO);
const std::string kHit = isTerminal ? "\033[1;33m" : "*", kHitEnd = isTerminal ? "\033[0m" : "*";
const std::string kDim = isTerminal ? "\033[36m" : "", kDimEnd = isTerminal ? "\033[0m" : "";

// Translates a query from the language that users type in the reader program to the language of the engine.
// Terminals usually use UTF-8, but infobases use Windows-1252. Errors in the query aren't reported here, but
// later by Tav_EnumQueryMapA.
std::string Translate(const std::string& asked) {
  static tagQUERYCOMPONENT* component = nullptr;
  if (!component && Query_StartQuery(0, &component, nullptr, 0) != QUERY_OK)
    throw std::runtime_error("The query language could not be loaded.");
  const std::string query =
      platform::IsUtf8(asked) ? platform::Transliterate(platform::Decode(asked, platform::kUtf8)) : asked;
  std::string text(1024, '\0');
  while (Query_ClientToServerA(component, query.c_str(), nullptr, text.data(), text.size()) ==
         QUERY_BUFFER_TOO_SMALL)
    text.resize(2 * text.size());
  return text.c_str();
}

// Collects the text of a record and prints it when it is complete. The headings above it are printed only if
// they differ from those of the previous record.
class Printer {
 public:
  static int Take(void* printer, uint32_t token, uintptr_t a, uintptr_t b) {
    static_cast<Printer*>(printer)->Take(token, a, b);
    return 1;
  }

  void Finish() {
    if (!text_.empty()) PrintWrapped();
    text_.clear();
  }

 private:
  void Take(uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_DATA_BLOCK) {
      const std::string path(reinterpret_cast<const char*>(a), b);
      if (path != path_) std::cout << '\n' << kDim << path << kDimEnd << '\n';
      path_ = path;
    }
    if (token == TXR_TEXT) text_.append(reinterpret_cast<const char*>(a), b);
    if (token == TXR_SPAN_A) text_ += a ? kHit : kHitEnd;
    if (token == TXR_RECORD_BREAK) Finish();
  }

  void PrintWrapped() {
    winsize window{};
    ioctl(STDOUT_FILENO, TIOCGWINSZ, &window);
    const size_t width = window.ws_col > 20 ? window.ws_col : std::string::npos;
    size_t column = 0;
    for (size_t at = 0, end; at < text_.size(); at = end + 1) {
      end = std::min(text_.find(' ', at), text_.size());
      size_t shown = 1;
      for (size_t i = at; i < end; ++i, ++shown)
        if (text_[i] == '\033') i = text_.find('m', i), --shown;
      if (column + shown > width) std::cout << "\n ", column = 1;
      std::cout << ' ' << text_.substr(at, end - at);
      column += shown;
    }
    std::cout << '\n';
  }

  std::string path_, text_;
};

struct Map {
  std::string message, words;

  static int32_t Take(void* user, uint32_t kind, uint32_t, const char* text, uint32_t hits) {
    Map& map = *static_cast<Map*>(user);
    if (kind == 0) map.message = text;
    if (kind == 1 && hits != 0xFFFFFFFF) map.words += std::string("; ") + text + ": " + std::to_string(hits);
    return 1;
  }
};

class Answers {
 public:
  explicit Answers(tagTAV* infobase) {
    const char* hits = "[include:[hitrecords][fullheading][fulltext][highlight]]";
    Check(Tav_CreateBinderA(infobase, "", 1, &hits, &page_, &binder_));
  }

  void Ask(const std::string& asked) {
    const std::string query = Translate(asked);
    const auto start = std::chrono::steady_clock::now();
    Check(Tav_ChangeQueryA(binder_, query.c_str(), nullptr, nullptr));
    tagTAVCOUNT count;
    TAV_INIT(count);
    Check(Tav_GetCount(page_, &count));
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    shown_ = 0;
    count_ = count.view;
    // The query map contains the error message, if there is one, and the number of hits for each word.
    Map map;
    Check(Tav_EnumQueryMapA(binder_, Map::Take, &map));
    if (!map.message.empty()) throw std::runtime_error(platform::ToUtf8(map.message));
    std::cout << count_ << (count_ == 1 ? " hit in " : " hits in ") << std::fixed << std::setprecision(1)
              << time.count() << " ms";
    if (count_ == 0) std::cout << map.words;
    std::cout << '\n';
  }

  void Show(uint32_t most) {
    const uint32_t number = std::min(most, count_ - shown_);
    Printer printer;
    if (number) Check(Tav_ReadPageRecordsA(page_, shown_, number, Printer::Take, &printer));
    printer.Finish();
    shown_ += number;
    if (shown_ < count_) std::cout << "\nEnter shows more of the other " << count_ - shown_ << ".\n";
  }

 private:
  tagTAVBINDER* binder_;
  tagTAVPAGE* page_;
  uint32_t count_ = 0, shown_ = 0;
};

void Converse(Answers& answers) {
  std::cout << "Words that must all occur, a \"phrase\", one | another. Ctrl+D ends.\n";
  for (std::string asked; std::cout << "\n> " << std::flush, std::getline(std::cin, asked);) try {
      if (asked.find_first_not_of(' ') != asked.npos) answers.Ask(asked);
      answers.Show(10);
    } catch (const std::exception& error) {
      std::cout << error.what() << '\n';
    }
  std::cout << '\n';
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc < 2) throw std::runtime_error("usage: scripture INFOBASE [QUERY]");
  Check(Tav_Initialize(0x409));
  tagTAVSESSION* session;
  Check(Tav_CreateSession(&session));
  const bool onlyMakesFiles = argc == 3 && std::string(argv[2]) == "--make";
  if (onlyMakesFiles) try {
      UpdateBible(session, argv[1]);
    } catch (const std::exception& error) {  // the old edition can still be used
      std::cerr << "The infobase could not be updated. " << error.what() << '\n';
    }
  tagTAV* infobase = OpenOrCreateNotes(session, argv[1]);
  if (onlyMakesFiles) return Tav_Terminate(), 0;
  Answers answers(infobase);
  std::string asked;
  for (int i = 2; i < argc; ++i) {
    // The shell has removed the quotation marks around phrases, so add them again.
    const std::string word = argv[i];
    const bool isPhrase = word.find(' ') != word.npos && word.find_first_of("\"[") == word.npos;
    asked += (i > 2 ? " " : "") + (isPhrase ? '"' + word + '"' : word);
  }
  if (argc == 2) {
    Converse(answers);
  } else {
    answers.Ask(asked);
    answers.Show(0xFFFFFFFF);
  }
  Tav_Terminate();
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
