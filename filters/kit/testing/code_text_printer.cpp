/*
 * Writes codes in the text form that `SendPrintedCodes` reads. `CodePrinter` receives codes
 * through its sink, and `PrintWord` picks a conversion by the kind of each argument. For a struct,
 * a `Printer` goes through the shared `Visit` list and collects the members as name=value. The
 * text grows from call to call until `TakeText` empties it, and consecutive texts are joined into
 * one quoted string.
 */
#include <cstring>
#include <utility>
#include <vector>

#include "common/message.h"
#include "filters/kit/testing/code_text.h"
#include "filters/kit/testing/struct_members.h"

namespace flt {
namespace {

using namespace members;

std::string Escaped(std::string_view bytes) {
  std::string text;
  for (const char c : bytes) {
    // Bytes from 0x80 up are caught whether char is signed (below the blank) or unsigned (above
    // the tilde). The parser reads exactly two digits, so a line feed must become \x0A and not
    // \xA.
    if (c < ' ' || c > '~') {
      text += common::FormatPrintf("\\x%02X", {static_cast<uint8_t>(c)});
    } else {
      if (c == '\'' || c == '\\') text += '\\';
      text += c;
    }
  }
  return text;
}

std::string Quoted(std::string_view bytes) {
  return "'" + Escaped(bytes) + "'";
}

// Converts the members of a struct to text.
class Printer {
 public:
  void operator()(const char* name, const auto& member) {
    const std::string value = Print(member);
    // An empty struct or text stored in place is like a zero and is left out. A pointer to one
    // differs from null, so it is printed.
    const bool isEmptyInPlace =
        !std::is_pointer_v<std::remove_cvref_t<decltype(member)>> && (value == "{}" || value == "''");
    if (value != "0" && value != "-" && !isEmptyInPlace) Add(name, value);
  }
  void Masked(uint32_t mask, uint32_t bit, const char* name, const auto& member) {
    // Prints zeros too, because a set bit gives bold=0 a meaning of its own.
    if (mask & bit) Add(name, Print(member));
  }

  template <typename T>
  static std::string Print(const T& value) {
    if constexpr (std::is_integral_v<T>) {
      return std::to_string(value);
    } else if constexpr (std::is_array_v<T>) {
      // A full array may have no final zero, so the search for it stops at the size of the array.
      return Quoted({value, strnlen(value, sizeof value)});
    } else if constexpr (std::is_same_v<T, const char*>) {
      return value ? Quoted(value) : "-";
    } else if constexpr (std::is_pointer_v<T>) {
      return value ? Print(*value) : "-";
    } else {
      Printer printer;
      // `Visit` takes a non-const reference, because the parser fills structs through the same
      // functions.
      T copy = value;
      Visit(printer, copy);
      return "{" + printer.text_ + "}";
    }
  }
  static std::string Print(const Hex& hex) {
    // 9 is printed as 9, 10 as 0xA and 255 as 0xFF.
    return common::FormatPrintf(hex.value < 10 ? "%u" : "0x%X", {hex.value});
  }
  static std::string Print(const Bytes& bytes) {
    return bytes.data ? Quoted({static_cast<const char*>(bytes.data), bytes.length}) : "-";
  }
  static std::string Print(const tagTAVID& id) {
    const bool isPlain = id == tagTAVID{id.serial};
    return common::FormatPrintf(isPlain ? "#%u" : "#%u.%u.%u.%u",
                                {id.serial, id.second, id.replicaLow, id.replicaHigh});
  }
  template <typename T>
  static std::string Print(const List<T>& list) {
    std::string text;
    for (uint32_t i = 0; i < std::min(list.count, list.most); ++i)
      text += (i ? " " : "") + Print(list.items[i]);
    return "[" + text + "]";
  }

 private:
  void Add(const char* name, const std::string& value) {
    // The inner parentheses create a std::string first. Without them, name + "=" would try to add
    // two pointers.
    text_ += (text_.empty() ? "" : " ") + (name + ("=" + value));
  }

  std::string text_;
};

std::string PrintWord(ArgumentKind kind, uintptr_t word, const Code& code) {
  if (!word) return "-";
  // `Hex` holds a reference, so it needs a variable and can't take the cast directly.
  uint32_t low = static_cast<uint32_t>(word);
  switch (kind) {
    case ArgumentKind::kNumber:
      return std::to_string(word);
    case ArgumentKind::kFlags:
      return Printer::Print(Hex{low});
    case ArgumentKind::kCode:
      return ShortName(static_cast<TFCODE>(word));
    case ArgumentKind::kCounted:
      return Quoted(code.Text());
    case ArgumentKind::kStyle:
      return Printer::Print(code.StyleDefinition());
    case ArgumentKind::kField:
      return Printer::Print(code.FieldDefinition());
    case ArgumentKind::kColumns: {
      // The array has no count of its own, so the count is unpacked from the other argument. It
      // also serves as the capacity of the list.
      uint32_t count = HitListSettings::Unpack(code.number).count;
      return Printer::Print(List<const FLTHITLISTCOLUMN>{code.DataAs<FLTHITLISTCOLUMN>(), count, count});
    }
    default: {
      std::string text = "-";
      WithTypeOf(kind, [&](auto type) { text = Printer::Print(reinterpret_cast<decltype(type)>(word)); });
      return text;
    }
  }
}

std::string PrintCode(const Code& code) {
  const CodeInfo& info = GetCodeInfo(code.code);
  const std::string data = PrintWord(info.data, CodeArgument(code.data).value, code);
  const std::string number = PrintWord(info.number, code.number, code);
  // The data is printed even if it is none, so that the number stays in second place, as in
  // NAME(-, 5).
  if (number != "-") return ShortName(code.code) + "(" + data + ", " + number + ")";
  return ShortName(code.code) + (data == "-" ? "" : "(" + data + ")");
}

}  // namespace

CodeSink CodePrinter::GetSink() {
  // The sink holds a plain pointer to this printer, which must stay in place while the sink is in
  // use.
  return {[](void* printer, TFCODE code, const void* data, uintptr_t number) {
            return static_cast<CodePrinter*>(printer)->Write({code, data, number});
          },
          this};
}

int32_t CodePrinter::Write(const Code& code) {
  if (!hiddenCodes.contains(code.code)) {
    const bool isText = code.code == TF_TEXT && code.data;
    if (isText && inText_) {
      // Removes the closing quote to continue the string: 'a' followed by b becomes 'ab'. A hidden
      // code in between doesn't change `inText_`, so the texts are still joined.
      text_.pop_back();
      text_ += Escaped(code.Text()) + "'";
    } else {
      text_ += (text_.empty() ? "" : " ") + (isText ? Quoted(code.Text()) : PrintCode(code));
    }
    inText_ = isText;
  }
  // Hidden codes get their result here as well.
  return getResult ? getResult(code) : 0;
}

std::string CodePrinter::TakeText() {
  // Without this, a text that comes next would call `pop_back` on an empty string.
  inText_ = false;
  return std::exchange(text_, {});
}

}  // namespace flt
