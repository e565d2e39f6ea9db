// Import and export filters for filter_benchmark. The import filter generates records. Its file name
// specifies what they contain and how many there are, as in "records 200000". The export filter ignores
// everything.
#include <sstream>

#include "filters/kit/entry_point_macros.h"
#include "sample_records.h"

namespace {

// Stands in for a real import filter and sends codes straight from memory, so that hardly any time
// goes into parsing. Parse splits its path into a kind and a number, sends the definitions, and
// then sends that many records through SendRecord or SendOne. The definitions come first because
// the records refer to them by name.
class Replay : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override {
    std::string what;
    size_t count = 0;
    // "records 200000" gives "records" and 200000. Without a number, count stays 0 and only the
    // definitions are sent.
    std::istringstream(path) >> what >> count;
    const tagFLTCHARPARADEF plain;
    const tagFLTCHARDEF simple;
    Send(TF_ADD_LEVEL, replayed::kLevel);
    Send(TF_DEFINE_PARA_STYLE, replayed::kParaStyle, &plain);
    Send(TF_DEFINE_CHAR_STYLE, replayed::kCharStyle, &simple);
    Send(TF_DEFINE_FIELD, replayed::kField, &simple);
    for (size_t i = 0; i < count; ++i) {
      if (what == "records")
        SendRecord(replayed::Get(i));
      else
        SendOne(what, std::to_string(i));
    }
    return 0;
  }

 private:
  void SendRecord(const replayed::Record& record) {
    // Only headings name a level; they are records 0, 50, 100 and so on.
    Send(TF_RECORD_NEW, record.isHeading ? replayed::kLevel : nullptr);
    if (record.isHeading) Send(TF_JUMPDEST, record.destination.c_str());
    Send(TF_PARA_STYLE, replayed::kParaStyle);
    SendText(record.text);
    Send(TF_CHAR_STYLE, replayed::kCharStyle), SendText(record.styled),
        Send(TF_END_CHAR_STYLE, replayed::kCharStyle);
    Send(TF_FIELD, replayed::kField), SendText(record.field), Send(TF_END_FIELD, replayed::kField);
    // Leads to the heading of the record's own chapter: record 120 links to "d2", which record 100
    // defines.
    const FLTJUMPLINK jump{.destination = record.destination.c_str()};
    Send(TF_JUMP_LINK, &jump), SendText(record.linked), Send(TF_END_LINK);
    if (!record.hasPopup) return;
    // The content of the popup comes first, and TF_START_LINK_TEXT separates it from the text that
    // is linked.
    Send(TF_POPUP_LINK), SendText(record.text), Send(TF_START_LINK_TEXT), SendText(record.linked),
        Send(TF_END_LINK);
  }

  // Sends a record with an item that occurs only once, such as a group.
  void SendOne(const std::string& what, const std::string& name) {
    // A kind that matches none of the cases below still produces a record with plain text.
    Send(TF_RECORD_NEW);
    if (what == "groups") Send(TF_GROUP, name.c_str());
    if (what == "queries") {
      const FLTQUERYLINK link{.query = name.c_str()};
      Send(TF_QUERY_LINK, &link);
    }
    if (what == "objects") {
      // Each object has a new name, but all share one file.
      const FLTOBJECTDEF block{.file = replayed::kObjectFile};
      Send(TF_DEFINE_OLE_OBJECT, name.c_str(), &block), Send(TF_OLE_OBJECT, name.c_str());
    }
    SendText("text");
  }
};

// Accepts every code without writing anything, which leaves the cost of the framework and the
// import. Only TF_OK_31_OBJECT is answered with "not handled".
class Discard : public flt::CToFilter {
 public:
  using CToFilter::CToFilter;

  int32_t Open(const std::string&) override { return 0; }
  int32_t WriteCode(const flt::Code& code) override {
    return code.code == TF_OK_31_OBJECT ? TFERR_NOT_HANDLED : 0;
  }
  int32_t Close() override { return 0; }
};

constexpr tagFLTREGISTERTOOL kTools[] = {{FLTTYPE_FROM, "Replay"}, {FLTTYPE_TO, "Discard"}};

}  // namespace

FLT_LIBRARY(kTools)
FLT_READER(Replay, Replay)
FLT_WRITER(Discard, Discard)
