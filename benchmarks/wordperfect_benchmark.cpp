// Some 5 MB of formatted text in both versions of WordPerfect: reading it beside wpd2text, and writing it
// beside reading.
#include "formatted_text.h"

int main() {
  for (const char* module : {"wp5x", "wp6x"})
    CompareFilter(module, 10'000, {.command = "wpd2text", .package = "libwpd-tools"});
}
