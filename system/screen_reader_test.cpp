// Tests the reader as users with a screen reader experience it, through a real accessibility bus
#include <signal.h>

#include "client_test.h"

namespace system_test {
namespace {

// Returns only the standard output and drops the exit status, so callers notice a failed command
// by what it printed or didn't print.
std::string Shell(const std::string& command) {
  FILE* pipe = popen(command.c_str(), "r");
  std::string output;
  for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  pclose(pipe);
  return output;
}

class ScreenReader : public ClientTest {
 protected:
  static constexpr int kChapters = 400;

  void SetUp() override {
    ClientTest::SetUp();
    MakeBook();
    Desktop("start", "--spoken --size 900x700");
    // The inner shell gets the script's path as $0, starts it in the background with its output in
    // the file speech, and prints its process number, which is all that comes back here.
    const std::string started =
        Desktop("run", "sh -c '\"$0\" >speech 2>&1 & echo $!' '" + Source("system/screen_reader.py") + "'");
    // std::stoi throws on an empty text, so SetUp must end here if no process number came back.
    ASSERT_NE(started, "");
    listener_ = std::stoi(started);
    // The reader is opened only after the listener has reported that it runs, or its first
    // announcements could be missed.
    Hear("listening");
    Desktop("open", "'" + platform::GetBuildPath("bin/brevio") + "' -Qwater " + folder_ + "/book.tav");
  }
  void TearDown() override {
    // The number is still 0 if SetUp ended early, and kill with 0 would signal the whole process
    // group of the test.
    if (listener_ > 0) kill(listener_, SIGTERM);
    Desktop("stop");
    ClientTest::TearDown();
  }

  static std::string Source(const std::string& path) { return platform::GetBuildPath("sources/" + path); }
  std::string Desktop(const std::string& verb, const std::string& arguments = {}) const {
    return Shell("XDG_RUNTIME_DIR=" + folder_ + " '" + Source("tools/desktop") + "' " + verb + " test " +
                 arguments);
  }

  void Press(const std::string& keys) {
    // Notes the length of the speech before the key is sent, so that Hear skips older lines but
    // can't miss a quick answer to the key.
    heard_ = Shell("wc -c <speech");
    Desktop("run", "xdotool key " + keys);
  }
  // Waits until the screen reader says this line. Only what it has said since the last key press counts.
  void Hear(const std::string& line) const {
    std::string speech;
    // 300 tries with pauses of 0.1 seconds wait for about 30 seconds before the test fails.
    for (int tries = 0; tries < 300; ++tries, usleep(100'000)) {
      // tail counts bytes from 1: after 120 old bytes it starts at byte 121. The line break put in
      // front lets the first new line match as a whole line too.
      speech = "\n" + Shell("tail -c +$((" + heard_ + " + 1)) speech");
      if (speech.find('\n' + line + '\n') != std::string::npos) return;
    }
    ADD_FAILURE() << "not \"" << line << "\" in:" << speech;
  }

 private:
  void MakeBook() {
    tagTAV* book = nullptr;
    ASSERT_TAV(Tav_CreateInfobaseA(session_, "book.tav", nullptr, &book));
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    format.textColor = format.backColor = TAVCOLOR_SPECIAL;
    tagTAVID chapter;
    ASSERT_TAV(Tav_AddLevelA(book, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter));
    tagTAVID roses;
    ASSERT_TAV(Tav_AddDestinationA(book, "Roses", nullptr, &roses));
    // Counts down because each chapter is put before those already there, so that chapter 1 ends
    // up first.
    for (int i = kChapters; i > 0; --i) {
      const std::string title = "Chapter " + std::to_string(i), number = std::to_string(i);
      Prepend(book, {{TXR_LEVEL_ID, ToAddress(&chapter)},
                     {TXR_CUSTOM_HEADING, 1},
                     Text(title),
                     {TXR_CUSTOM_HEADING, 0},
                     {TXR_RECORD_BREAK},
                     {TXR_JUMPDEST, ToAddress(&roses)},
                     Text("Roses want water " + number)});
    }
    // The reader opens this book in another process, so the text is committed and the file closed
    // before SetUp starts it.
    ASSERT_TAV(Tav_CommitA(book, nullptr, nullptr));
    Tav_CloseInfobase(book);
  }

  pid_t listener_ = 0;
  std::string heard_ = "0";
};

TEST_F(ScreenReader, ReadsHitsLinesAndPanesAloud) {
  Hear("text: Text Roses want water 1");
  Press("F3");
  Hear("notice: Roses want water 2");
  Press("Down");
  // The second hit is in the last record of chapter 2, so one line further down is the heading of
  // chapter 3.
  Hear("caret: Chapter 3");
  Press("ctrl+End");
  Hear("caret: Roses want water " + std::to_string(kChapters));
  Press("F6");
  Hear("list item: Chapter " + std::to_string(kChapters));
  Press("--repeat 26 Up");
  // 26 steps up from the last of 400 chapters lead to chapter 374.
  Hear("list item: Chapter " + std::to_string(kChapters - 26));
  Press("ctrl+g");
  Hear("text: Destination Roses");
}

}  // namespace
}  // namespace system_test
