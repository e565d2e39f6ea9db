/*
 * Turns character references such as "&lt;" and "&#65;" into the characters they stand for, and
 * returns the result as UTF-8. A single loop finds each "&" and tries the possible readings in a
 * fixed order: an HTML 5 name with its semicolon, then a number or a name from the table below,
 * and finally, in running text only, a known name at the start of a longer word. Each attempt
 * advances the view of the remaining text only if it succeeds, so the next one starts at the same
 * place. If all of them fail, the "&" is kept as an ordinary character.
 */
#include "filters/html/syntax/character_references.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/html5_entities.h"
#include "platform/code_page.h"

namespace html {
namespace {

// The table is searched by `name`, which is case-sensitive: "Eacute" is 201, but "eacute" is 233.
struct SpecialCharInfo {
  std::string_view name;
  char32_t code;
};

// The character names in HTML 4, and "apos".
// clang-format off
constexpr SpecialCharInfo kNames[] = {
    {"AElig", 198}, {"Aacute", 193}, {"Acirc", 194}, {"Agrave", 192}, {"Alpha", 913}, {"Aring", 197},
    {"Atilde", 195}, {"Auml", 196}, {"Beta", 914}, {"Ccedil", 199}, {"Chi", 935}, {"Dagger", 8225},
    {"Delta", 916}, {"ETH", 208}, {"Eacute", 201}, {"Ecirc", 202}, {"Egrave", 200}, {"Epsilon", 917},
    {"Eta", 919}, {"Euml", 203}, {"Gamma", 915}, {"Iacute", 205}, {"Icirc", 206}, {"Igrave", 204},
    {"Iota", 921}, {"Iuml", 207}, {"Kappa", 922}, {"Lambda", 923}, {"Mu", 924}, {"Ntilde", 209}, {"Nu", 925},
    {"OElig", 338}, {"Oacute", 211}, {"Ocirc", 212}, {"Ograve", 210}, {"Omega", 937}, {"Omicron", 927},
    {"Oslash", 216}, {"Otilde", 213}, {"Ouml", 214}, {"Phi", 934}, {"Pi", 928}, {"Prime", 8243}, {"Psi", 936},
    {"Rho", 929}, {"Scaron", 352}, {"Sigma", 931}, {"THORN", 222}, {"Tau", 932}, {"Theta", 920},
    {"Uacute", 218}, {"Ucirc", 219}, {"Ugrave", 217}, {"Upsilon", 933}, {"Uuml", 220}, {"Xi", 926},
    {"Yacute", 221}, {"Yuml", 376}, {"Zeta", 918}, {"aacute", 225}, {"acirc", 226}, {"acute", 180},
    {"aelig", 230}, {"agrave", 224}, {"alefsym", 8501}, {"alpha", 945}, {"amp", 38}, {"and", 8743},
    {"ang", 8736}, {"apos", 39}, {"aring", 229}, {"asymp", 8776}, {"atilde", 227}, {"auml", 228},
    {"bdquo", 8222}, {"beta", 946}, {"brvbar", 166}, {"bull", 8226}, {"cap", 8745}, {"ccedil", 231},
    {"cedil", 184}, {"cent", 162}, {"chi", 967}, {"circ", 710}, {"clubs", 9827}, {"cong", 8773},
    {"copy", 169}, {"crarr", 8629}, {"cup", 8746}, {"curren", 164}, {"dArr", 8659}, {"dagger", 8224},
    {"darr", 8595}, {"deg", 176}, {"delta", 948}, {"diams", 9830}, {"divide", 247}, {"eacute", 233},
    {"ecirc", 234}, {"egrave", 232}, {"empty", 8709}, {"emsp", 8195}, {"ensp", 8194}, {"epsilon", 949},
    {"equiv", 8801}, {"eta", 951}, {"eth", 240}, {"euml", 235}, {"euro", 8364}, {"exist", 8707},
    {"fnof", 402}, {"forall", 8704}, {"frac12", 189}, {"frac14", 188}, {"frac34", 190}, {"frasl", 8260},
    {"gamma", 947}, {"ge", 8805}, {"gt", 62}, {"hArr", 8660}, {"harr", 8596}, {"hearts", 9829},
    {"hellip", 8230}, {"iacute", 237}, {"icirc", 238}, {"iexcl", 161}, {"igrave", 236}, {"image", 8465},
    {"infin", 8734}, {"int", 8747}, {"iota", 953}, {"iquest", 191}, {"isin", 8712}, {"iuml", 239},
    {"kappa", 954}, {"lArr", 8656}, {"lambda", 955}, {"lang", 9001}, {"laquo", 171}, {"larr", 8592},
    {"lceil", 8968}, {"ldquo", 8220}, {"le", 8804}, {"lfloor", 8970}, {"lowast", 8727}, {"loz", 9674},
    {"lrm", 8206}, {"lsaquo", 8249}, {"lsquo", 8216}, {"lt", 60}, {"macr", 175}, {"mdash", 8212},
    {"micro", 181}, {"middot", 183}, {"minus", 8722}, {"mu", 956}, {"nabla", 8711}, {"nbsp", 160},
    {"ndash", 8211}, {"ne", 8800}, {"ni", 8715}, {"not", 172}, {"notin", 8713}, {"nsub", 8836},
    {"ntilde", 241}, {"nu", 957}, {"oacute", 243}, {"ocirc", 244}, {"oelig", 339}, {"ograve", 242},
    {"oline", 8254}, {"omega", 969}, {"omicron", 959}, {"oplus", 8853}, {"or", 8744}, {"ordf", 170},
    {"ordm", 186}, {"oslash", 248}, {"otilde", 245}, {"otimes", 8855}, {"ouml", 246}, {"para", 182},
    {"part", 8706}, {"permil", 8240}, {"perp", 8869}, {"phi", 966}, {"pi", 960}, {"piv", 982},
    {"plusmn", 177}, {"pound", 163}, {"prime", 8242}, {"prod", 8719}, {"prop", 8733}, {"psi", 968},
    {"quot", 34}, {"rArr", 8658}, {"radic", 8730}, {"rang", 9002}, {"raquo", 187}, {"rarr", 8594},
    {"rceil", 8969}, {"rdquo", 8221}, {"real", 8476}, {"reg", 174}, {"rfloor", 8971}, {"rho", 961},
    {"rlm", 8207}, {"rsaquo", 8250}, {"rsquo", 8217}, {"sbquo", 8218}, {"scaron", 353}, {"sdot", 8901},
    {"sect", 167}, {"shy", 173}, {"sigma", 963}, {"sigmaf", 962}, {"sim", 8764}, {"spades", 9824},
    {"sub", 8834}, {"sube", 8838}, {"sum", 8721}, {"sup", 8835}, {"sup1", 185}, {"sup2", 178}, {"sup3", 179},
    {"supe", 8839}, {"szlig", 223}, {"tau", 964}, {"there4", 8756}, {"theta", 952}, {"thetasym", 977},
    {"thinsp", 8201}, {"thorn", 254}, {"tilde", 732}, {"times", 215}, {"trade", 8482}, {"uArr", 8657},
    {"uacute", 250}, {"uarr", 8593}, {"ucirc", 251}, {"ugrave", 249}, {"uml", 168}, {"upsih", 978},
    {"upsilon", 965}, {"uuml", 252}, {"weierp", 8472}, {"xi", 958}, {"yacute", 253}, {"yen", 165},
    {"yuml", 255}, {"zeta", 950}, {"zwj", 8205}, {"zwnj", 8204},
};
// clang-format on
static_assert(std::ranges::is_sorted(kNames, {}, &SpecialCharInfo::name));

// `kLastByte` has two uses: numbers up to it are treated as bytes, and only names with codes up to
// it may omit the semicolon.
constexpr char32_t kLastByte = 255, kLastCode = 0x10FFFF;
constexpr size_t kMaxName = 31;

// Binary search, so `kNames` must stay sorted by byte value, with capitals before small letters.
// The lower bound is merely the first name that isn't less than `name`, hence the test for
// equality. An empty name finds nothing.
const SpecialCharInfo* FindName(std::string_view name) {
  const auto found = std::ranges::lower_bound(kNames, name, {}, &SpecialCharInfo::name);
  return found != std::end(kNames) && found->name == name ? found : nullptr;
}

// These functions remove a reference from the start of `text`, and return the character that it stands for.
// The "&" of the reference has already been removed.
std::optional<char32_t> TakeNumber(std::string_view& text) {
  const bool isHex = text.starts_with("#x") || text.starts_with("#X");
  uint32_t code = 0;
  // Parsing starts after "#" or "#x". If no digit follows, the result is `invalid_argument`, and
  // `text` must stay unchanged so that the characters are kept.
  const auto [end, error] =
      std::from_chars(text.data() + 1 + isHex, text.data() + text.size(), code, isHex ? 16 : 10);
  if (error == std::errc::invalid_argument) return std::nullopt;
  // If the number is too large for `code`, `end` still points behind its last digit, so the whole
  // number is removed and replaced by one replacement character.
  text.remove_prefix(end - text.data());
  if (error != std::errc() || code > kLastCode || (code >= 0xD800 && code <= 0xDFFF))
    return platform::kReplacementCharacter;
  // Small numbers aren't taken as code points directly, but go through the platform's conversion
  // from bytes.
  return code <= kLastByte ? platform::ToUnicode(static_cast<uint8_t>(code)) : code;
}

// Leaves a semicolon after the name in `text`; `Decode` removes it.
std::optional<char32_t> TakeName(std::string_view& text) {
  const std::string_view name(text.begin(), std::ranges::find_if_not(text, IsAsciiAlphanumeric));
  const SpecialCharInfo* const found = FindName(name);
  // Old pages omit the semicolon after a name, so it is optional. However, in an address such as
  // "?a=1&copy=2", "copy" is a parameter.
  const std::string_view rest = text.substr(name.size());
  // For example, "copy 2" gives 169 without a semicolon, but "alpha 2" is refused because 945 is
  // greater than 255. "alpha;" is accepted.
  if (!found || (!rest.starts_with(';') && (found->code > kLastByte || rest.starts_with('='))))
    return std::nullopt;
  text = rest;
  return found->code;
}

// Removes the longest known name from the start of a word, such as "lt" from "ltfile".
std::optional<char32_t> TakeStartOfWord(std::string_view& text) {
  // No name in `kNames` with a code up to 255 is longer than six characters. Increase this if a
  // longer one is added.
  constexpr size_t kLongest = 6;
  const std::string_view word(text.begin(), std::ranges::find_if_not(text, IsAsciiAlphanumeric));
  if (text.substr(word.size()).starts_with('=')) return std::nullopt;
  for (size_t length = std::min(word.size(), kLongest); length > 1; --length) {
    const SpecialCharInfo* const found = FindName(word.substr(0, length));
    // A match that isn't allowed without a semicolon doesn't end the search. In "notin x", "notin"
    // has the code 8713 and is passed over, then "not" matches with 172, and "in x" remains.
    if (!found || found->code > kLastByte || found->code == '\'') continue;
    text.remove_prefix(length);
    return found->code;
  }
  return std::nullopt;
}

// The names that HTML 5 has added always end with a semicolon.
const Html5Entity* TakeNewerName(std::string_view& text) {
  // Looks at no more than 32 characters, enough for a name of 31 and its semicolon, so a stray "&"
  // doesn't cause a search through the rest of a long page.
  const size_t end = text.substr(0, kMaxName + 1).find(';');
  const Html5Entity* const found = end == text.npos ? nullptr : FindHtml5Entity(text.substr(0, end));
  // Unlike the other functions, this one removes the semicolon too, so `Decode` can go straight on
  // to the next "&".
  if (found) text.remove_prefix(end + 1);
  return found;
}

// Decoded characters go to `decoded` and are never examined again, so "&amp;lt;" becomes "&lt;",
// not "<".
std::string Decode(std::string_view text, bool isInWords) {
  std::string decoded;
  for (size_t at; (at = text.find('&')) != text.npos;) {
    decoded += text.substr(0, at);
    text.remove_prefix(at + 1);
    if (const Html5Entity* newer = TakeNewerName(text)) {
      platform::AppendUtf8(newer->code, &decoded);
      // Some HTML 5 names stand for two characters; `second` is zero for the others.
      if (newer->second) platform::AppendUtf8(newer->second, &decoded);
      continue;
    }
    std::optional<char32_t> code = text.starts_with('#') ? TakeNumber(text) : TakeName(text);
    // After a malformed number, this finds nothing, because the word before "#" is empty.
    if (!code && isInWords) code = TakeStartOfWord(text);
    if (code && text.starts_with(';')) text.remove_prefix(1);
    // An empty `code` also differs from zero, so it gets here and writes the "&" that was removed
    // above. Only a reference that yields the character zero is dropped.
    if (code != 0u) platform::AppendUtf8(code.value_or('&'), &decoded);
  }
  return decoded += text;
}

}  // namespace

std::string DecodeReferences(std::string_view value) {
  return Decode(value, false);
}

std::string DecodeReferencesInText(std::string_view text) {
  return Decode(text, true);
}

}  // namespace html
