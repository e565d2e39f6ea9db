// Converts between markup, which tests use to write and compare text, and records.
//
// Markup is plain text with tokens in braces:
//
//   {p} {t} {n} {_}                     end of paragraph, tab, line break, hard space
//   {char bold=1 size=400 face=Arial}   complete character format; "_" in a value is a space
//   {para align=1 left=720 tab=1440:2}  paragraph format; a border is width:space:color
//   {table cols=1440,-5000 gap=0} {cell cols=2 rows=1 header=1 shade=0xFF} {c} {r} {/table}
//   {link Jump DATA STYLE} {/link} {popup CONTENT} {note CONTENT} {picture ID WIDTH HEIGHT} {generate 2}
//   {field ID} {/field ID} {highlighter ID} {/highlighter ID} {style ID} {/style} {parastyle ID}
//   {hit} {/hit} {heading} {/heading} {dest ID} {bookmark ID} {comment TEXT} {script TEXT} {prox} {sentence}
//   {level ID} {group ID} {pagebreak} {tagged} {reconciled} {record}
//
// An ID is a number, or a name in `Names`. DATA and CONTENT can also be the result of `QuoteBytes`.
#pragma once

#include <map>
#include <random>
#include <string>
#include <string_view>

#include "controls/document/text/formatted_record_text.h"
#include "controls/document/text/token_sink.h"

namespace document {

using Names = std::map<std::string, tagTAVID>;

void SendMarkup(std::string_view markup, TokenSink& sink, const Names& names = {});
// Parses the settings of {char} or {para}. Members that aren't mentioned keep their default values.
tagTAVCHARA ParseCharFormat(std::string_view settings,
                            const tagTAVCHARA& defaults = EmptyFormat<tagTAVCHARA>());
tagTAVPARA ParseParaFormat(std::string_view settings, const tagTAVPARA& defaults = EmptyFormat<tagTAVPARA>());

// Encodes any bytes, such as stored text or an ID, without using blanks or braces, which would end the token.
std::string QuoteBytes(std::string_view bytes);

// Returns the first record of the markup.
Record ParseRecord(std::string_view markup, const Names& names = {});
// Converts the markup to stored text. Includes the additional tokens that stored text only has when it is
// sent to a window, such as search hits.
std::string MakeStoredText(std::string_view markup, const Names& names = {});
std::string MakeStoredText(const Record& record);
// Returns nothing if the text is damaged.
std::optional<Record> ParseStoredText(std::string_view stored);

// Returns markup for one record with a random mixture of all features. Its tables may contain invalid cell
// spans.
std::string MakeRandomMarkup(std::mt19937& random);

}  // namespace document
