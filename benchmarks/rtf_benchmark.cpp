// Measures how long it takes to read 20,000 formatted paragraphs in RTF, relative to unrtf, and to write
// them, relative to reading them
#include "filter_comparison.h"

int main() {
  CompareFilter("rtfio", 20'000, {.command = "unrtf --text", .package = "unrtf"});
}
