// Measures how long it takes to read about 5 MB of formatted text in both WordPerfect formats, relative to
// wpd2text, and to write it, relative to reading it.
#include "filter_comparison.h"

int main() {
  for (const char* module : {"wp5x", "wp6x"})
    CompareFilter(module, 10'000, {.command = "wpd2text", .package = "libwpd-tools"});
}
