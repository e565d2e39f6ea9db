/*
 * Turns the text form of codes back into calls of a sink, one code at a time. `Scanner` splits the
 * text into a tree of `Value` objects, `MakeWord` converts an argument to a machine word, and
 * `Filler` copies named values into the members that the `Visit` functions list. Strings in the
 * finished structs point into the `Value` tree, and nested structs are owned by a `Store`, so both
 * must outlive the call of the sink. An unknown code or member throws, but the codes before it
 * have been sent by then.
 */
#include <algorithm>
#include <map>
#include <memory>
#include <stdexcept>
#include <vector>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/testing/code_text.h"
#include "filters/kit/testing/struct_members.h"

namespace flt {
namespace {

using namespace members;

// A parsed value: a word, a quoted string, a struct or a list.
struct Value {
  std::string name;  // name of the member if the value is part of a struct
  std::string text = "-";
  bool quoted = false;
  std::vector<Value> inside;

  // A quoted '-' is a real text, while a bare one stands for null or zero. Structs and lists get
  // an empty text, so even {} isn't none.
  bool IsNone() const { return !quoted && text == "-"; }
  // Base 0 accepts the hexadecimal form that the printer uses for flags: 0x1F gives 31.
  int64_t Number() const { return IsNone() ? 0 : std::stoll(text, nullptr, 0); }
};

class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  bool AtEnd() {
    // Commas count as blanks. If nothing else is left, the search returns npos, and the minimum
    // then removes the whole rest.
    rest_.remove_prefix(std::min(rest_.find_first_not_of(" \n,"), rest_.size()));
    return rest_.empty();
  }
  bool Takes(char c) {
    if (AtEnd() || rest_[0] != c) return false;
    rest_.remove_prefix(1);
    return true;
  }

  Value TakeValue() {
    if (Takes('\'')) return {.text = TakeText(), .quoted = true};
    if (Takes('{')) return {.text = "", .inside = TakeUpTo('}')};
    if (Takes('[')) return {.text = "", .inside = TakeUpTo(']')};
    const std::string word(rest_.substr(0, rest_.find_first_of(" \n,=()[]{}'")));
    // A closing bracket or the end of the text gives an empty word. This exception also ends the
    // loop in `TakeUpTo` if a bracket isn't closed.
    if (word.empty()) throw std::invalid_argument("A value is missing at: " + std::string(rest_));
    rest_.remove_prefix(word.size());
    if (!Takes('=')) return {.text = word};
    Value member = TakeValue();
    member.name = word;
    return member;
  }
  std::vector<Value> TakeUpTo(char end) {
    std::vector<Value> values;
    while (!Takes(end)) values.push_back(TakeValue());
    return values;
  }

 private:
  char TakeByte() {
    if (rest_.empty()) throw std::invalid_argument("A text does not end");
    const char c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }
  std::string TakeText() {
    std::string text;
    for (char c; (c = TakeByte()) != '\''; text += c) {
      // The escaped character is read here and not by the loop condition, so an escaped quote
      // doesn't end the text. After \x come exactly two digits, and the braces guarantee that they
      // are read from left to right: \x41 gives A.
      if (c == '\\' && (c = TakeByte()) == 'x')
        c = static_cast<char>(std::stoi(std::string{TakeByte(), TakeByte()}, nullptr, 16));
    }
    return text;
  }

  std::string_view rest_;
};

// Owns the objects that the arguments of a code point to.
using Store = std::vector<std::shared_ptr<void>>;

// Sets the members of a struct to parsed values.
class Filler {
 public:
  void operator()(const char* name, auto&& member) { Take(name, member); }
  void Masked(uint32_t& mask, uint32_t bit, const char* name, auto&& member) {
    // The bit records that the member was given, so bold=0 differs from no bold at all.
    if (Take(name, member)) mask |= bit;
  }

  template <typename T>
  static void Fill(const Value& value, T& target, Store& store) {
    if constexpr (std::is_integral_v<T>) {
      target = static_cast<T>(value.Number());
    } else if constexpr (std::is_array_v<T>) {
      FltStrNCopy(target, value.text, sizeof target);
    } else if constexpr (std::is_same_v<T, const char*>) {
      // Points into `value`, which must therefore outlive the struct.
      target = value.IsNone() ? nullptr : value.text.c_str();
    } else if constexpr (std::is_pointer_v<T>) {
      if (value.IsNone()) return;
      // The new object is value-initialized, so plain members that the text doesn't mention stay
      // zero or null.
      const auto block = std::make_shared<std::remove_const_t<std::remove_pointer_t<T>>>();
      store.push_back(block);
      Fill(value, *block, store);
      target = block.get();
    } else {
      // The `Visit` functions don't list `size`, so it is set here for the structs that have it.
      if constexpr (requires { target.size; }) target.size = sizeof target;
      Filler filler(value, store);
      Visit(filler, target);
      // Also catches duplicates and values without a name, because a name is looked up once:
      // {bold=1 bold=0} has two values, but one is taken.
      if (filler.taken_ != value.inside.size()) throw std::invalid_argument("A block has an unknown member");
    }
  }
  static void Fill(const Value& value, Hex& hex, Store& store) { Fill(value, hex.value, store); }
  static void Fill(const Value& value, Bytes& bytes, Store&) {
    bytes.data = value.text.data();
    bytes.length = static_cast<uint32_t>(value.text.size());
  }
  static void Fill(const Value& value, tagTAVID& id, Store&) {
    if (sscanf(value.text.c_str(), "#%u.%u.%u.%u", &id.serial, &id.second, &id.replicaLow, &id.replicaHigh) <
        1) {
      throw std::invalid_argument("No ID: " + value.text);
    }
  }
  template <typename T>
  static void Fill(const Value& value, List<T>& list, Store& store) {
    list.count = std::min(static_cast<uint32_t>(value.inside.size()), list.most);
    for (uint32_t i = 0; i < list.count; ++i) Fill(value.inside[i], list.items[i], store);
  }

 private:
  Filler(const Value& block, Store& store) : block_(block), store_(store) {}

  bool Take(const char* name, auto& member) {
    const auto found = std::ranges::find(block_.inside, name, &Value::name);
    if (found == block_.inside.end()) return false;
    Fill(*found, member, store_);
    ++taken_;
    return true;
  }

  const Value& block_;
  Store& store_;
  size_t taken_ = 0;
};

TFCODE FindCode(const std::string& name) {
  // Built on the first call. Codes without a name are stored under their number, because
  // `ShortName` returns that.
  static const auto kCodes = [] {
    std::map<std::string, TFCODE> codes;
    for (uint32_t code = 0; code <= TF_GET_RECORD_COUNT + 1; ++code)
      codes.emplace(ShortName(TFCODE{code}), TFCODE{code});
    return codes;
  }();
  const auto found = kCodes.find(name);
  if (found == kCodes.end()) throw std::invalid_argument("No such code: " + name);
  return found->second;
}

uintptr_t MakeWord(ArgumentKind kind, const Value& value, Store& store) {
  if (value.IsNone()) return 0;
  if (kind == ArgumentKind::kCode) return FindCode(value.text);
  if (kind == ArgumentKind::kCounted) return CodeArgument(value.text.c_str()).value;
  if (kind == ArgumentKind::kColumns) {
    const auto columns = std::make_shared<std::vector<FLTHITLISTCOLUMN>>(value.inside.size());
    store.push_back(columns);
    for (size_t i = 0; i < columns->size(); ++i) Filler::Fill(value.inside[i], (*columns)[i], store);
    return CodeArgument(columns->data()).value;
  }
  uintptr_t word = 0;
  const bool isPointer = WithTypeOf(kind, [&](auto pointer) {
    // `pointer` arrives as a typed null pointer. `Fill` points it to a new object in `store` or,
    // for a name, to the text of `value`.
    Filler::Fill(value, pointer, store);
    word = CodeArgument(pointer).value;
  });
  return isPointer ? word : static_cast<uintptr_t>(value.Number());
}

int32_t PlayCode(TFCODE code, std::vector<Value> words, const CodeSink& sink) {
  // Must come before pointers into the values are taken, because resizing can move the texts. An
  // argument that wasn't given becomes none and is sent as 0.
  words.resize(2);
  const CodeInfo& info = GetCodeInfo(code);
  Store store;
  const uintptr_t data = MakeWord(info.data, words[0], store);
  // The length of a counted text replaces the second argument, so 'abc' is sent with 3, and zero
  // bytes inside the text are kept.
  const bool isCounted = info.data == ArgumentKind::kCounted && data;
  return sink(code, reinterpret_cast<const void*>(data),
              isCounted ? words[0].text.size() : MakeWord(info.number, words[1], store));
}

}  // namespace

int32_t SendPrintedCodes(std::string_view text, const CodeSink& sink) {
  for (Scanner scanner(text); !scanner.AtEnd();) {
    const Value first = scanner.TakeValue();
    const int32_t answer =
        first.quoted ? sink.Text(first.text)
                     : PlayCode(FindCode(first.text),
                                scanner.Takes('(') ? scanner.TakeUpTo(')') : std::vector<Value>{}, sink);
    // A negative answer stops the run and is returned. Positive answers are ignored.
    if (answer < 0) return answer;
  }
  return 0;
}

std::string ExtractText(std::string_view codes) {
  std::string words;
  // A lambda without captures converts to a function pointer, so the target string is passed as
  // the context.
  const auto take = [](void* words, TFCODE code, const void* data, uintptr_t number) {
    if (code == TF_TEXT) static_cast<std::string*>(words)->append(Code{code, data, number}.Text());
    return 0;
  };
  SendPrintedCodes(codes, {take, &words});
  return words;
}

}  // namespace flt
