#include "common/message.h"

#include <algorithm>
#include <charconv>

namespace common {
namespace {

// The format of a value in a message, which is enclosed in exclamation marks. For example, "%1!08lx!"
// contains the format "08lx".
struct Conversion {
  bool alignLeft = false;
  bool padWithZeros = false;
  size_t width = 0;
  size_t precision = std::string::npos;
  bool isWide = false;
  char kind = 0;      // the conversion character, such as "s" or "x"; 0 if there is none
  size_t length = 0;  // number of characters in the format
};

Conversion ParseConversion(std::string_view text) {
  Conversion conversion;
  size_t i = 0;
  auto number = [&] {
    size_t value = 0;
    for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i) {
      if (value < 1000) value = value * 10 + static_cast<size_t>(text[i] - '0');
    }
    return value;
  };
  for (; i < text.size() && (text[i] == '-' || text[i] == '0'); ++i) {
    (text[i] == '-' ? conversion.alignLeft : conversion.padWithZeros) = true;
  }
  conversion.width = number();
  if (i < text.size() && text[i] == '.') {
    ++i;
    conversion.precision = number();
  }
  conversion.isWide = text.substr(i).starts_with("ll");
  // Ignore a single "l", because long integers have 32 bits, just like other integers.
  while (i < text.size() && (text[i] == 'l' || text[i] == 'h')) ++i;
  if (i < text.size()) conversion.kind = text[i++];
  conversion.length = i;
  return conversion;
}

std::string Convert(const Insert& insert, const Conversion& conversion) {
  std::string text;
  if (insert.IsText()) {
    text = insert.Text().substr(0, conversion.precision);
  } else {
    char digits[40];
    const auto word = static_cast<uint64_t>(insert.Number()) & (conversion.isWide ? UINT64_MAX : UINT32_MAX);
    std::to_chars_result end{};
    switch (conversion.kind) {
      case 'c':
        return std::string(1, static_cast<char>(word));
      case 'u':
        end = std::to_chars(digits, digits + sizeof digits, word);
        break;
      case 'x':
      case 'X':
        end = std::to_chars(digits, digits + sizeof digits, word, 16);
        break;
      case 'd':
      case 'i':
        end = std::to_chars(digits, digits + sizeof digits,
                            conversion.isWide ? insert.Number() : static_cast<int32_t>(word));
        break;
      case 'g':
        end = std::to_chars(digits, digits + sizeof digits, insert.Real(), std::chars_format::general,
                            conversion.precision == std::string::npos
                                ? 6
                                : static_cast<int>(std::min<size_t>(conversion.precision, 17)));
        break;
      default:
        end = std::to_chars(digits, digits + sizeof digits, insert.Number());
    }
    text.assign(digits, end.ptr);
    if (conversion.kind == 'X') {
      for (char& c : text) {
        if (c >= 'a') c = static_cast<char>(c - 'a' + 'A');
      }
    }
  }
  if (text.size() < conversion.width) {
    const size_t padding = conversion.width - text.size();
    if (conversion.alignLeft) {
      text.append(padding, ' ');
    } else if (conversion.padWithZeros && !insert.IsText()) {
      text.insert(text.starts_with('-') ? 1 : 0, padding, '0');
    } else {
      text.insert(0, padding, ' ');
    }
  }
  return text;
}

bool CanConvert(const Insert& insert, char kind) {
  if (insert.IsText()) return kind == 's';
  return kind == 'g' || (!insert.IsReal() && std::string_view("cdiuxX").find(kind) != std::string_view::npos);
}

template <class TakeText, class TakePlaceholder>
void ParsePrintf(std::string_view format, TakeText text, TakePlaceholder placeholder) {
  for (size_t at; (at = format.find('%')) != std::string_view::npos;) {
    text(format.substr(0, at));
    const Conversion conversion = ParseConversion(format.substr(at + 1));
    if (conversion.kind == '%' || conversion.kind == 0) {
      text("%");
    } else {
      placeholder(conversion);
    }
    format.remove_prefix(at + 1 + conversion.length);
  }
  text(format);
}

}  // namespace

std::string FormatPrintf(std::string_view format, std::span<const Insert> inserts) {
  std::string out;
  size_t next = 0;
  ParsePrintf(
      format, [&](std::string_view text) { out += text; },
      [&](const Conversion& conversion) {
        if (next < inserts.size() && CanConvert(inserts[next], conversion.kind))
          out += Convert(inserts[next], conversion);
        ++next;
      });
  return out;
}

std::vector<bool> FindStringPlaceholders(std::string_view format) {
  std::vector<bool> areStrings;
  ParsePrintf(
      format, [](std::string_view) {},
      [&](const Conversion& conversion) { areStrings.push_back(conversion.kind == 's'); });
  return areStrings;
}

std::string FormatText(std::string_view format, std::span<const Insert> inserts) {
  std::string out;
  for (size_t i = 0; i < format.size(); ++i) {
    if (format[i] != '%' || i + 1 == format.size()) {
      out += format[i];
      continue;
    }
    char c = format[++i];
    if (c == '0') return out;
    if (c < '1' || c > '9') {
      out += c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c == 'b' ? ' ' : c;
      continue;
    }
    size_t number = static_cast<size_t>(c - '0');
    if (i + 1 < format.size() && format[i + 1] >= '0' && format[i + 1] <= '9') {
      number = number * 10 + static_cast<size_t>(format[++i] - '0');
    }
    Conversion conversion;
    if (i + 1 < format.size() && format[i + 1] == '!') {
      size_t end = format.find('!', i + 2);
      if (end != std::string_view::npos) {
        conversion = ParseConversion(format.substr(i + 2, end - i - 2));
        i = end;
      }
    }
    if (number <= inserts.size()) out += Convert(inserts[number - 1], conversion);
  }
  return out;
}

}  // namespace common
