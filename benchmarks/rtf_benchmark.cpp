// 20,000 formatted paragraphs as RTF: reading them beside unrtf, and writing them beside reading.
#include "formatted_text.h"

int main() {
  CompareFilter("rtfio", 20'000, {.command = "unrtf --text", .package = "unrtf"});
}
