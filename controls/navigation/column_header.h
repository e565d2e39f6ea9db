// The column titles above the hit list. This is a Qt header view that displays what the hit list sets, and
// reports what the user does.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/desk/types.h"

namespace controls {

class ColumnHeader {
 public:
  struct Column {
    std::string title;
    int32_t width;
  };
  struct Arrow {
    size_t column;
    bool ascending;
  };
  // Functions that the header calls when the user clicks a title or drags a divider. They are used until the
  // parent window is destroyed.
  struct Handlers {
    std::function<void(size_t column)> clicked;
    std::function<void(size_t column, int32_t width)> resized;  // called repeatedly during a drag
  };

  // Creates the header as a child window of `parent` with the ID 100. It is destroyed together with `parent`.
  ColumnHeader(ZWND parent, Handlers handlers);

  void Set(const std::vector<Column>& columns, std::optional<Arrow> arrow);
  // Shows the header across the top of the parent window, or hides it.
  void SetVisible(bool isVisible);
  int32_t Height() const { return height_; }  // 0 while it is hidden

 private:
  ZWND parent_, window_;
  int32_t height_ = 0;
};

}  // namespace controls
