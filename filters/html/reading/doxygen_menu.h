// The menu of a manual that was generated with Doxygen. Scripts draw the menu from one of these data files:
//   menudata.js     {text:"Classes",url:"annotated.html",children:[
//   navtreedata.js  [ "Classes", "annotated.html", "annotated_dup" ]
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace html {

bool IsMenuData(std::string_view fileName);
// Returns the addresses that the menu entries lead to.
std::vector<std::string> FindMenuLinks(std::string_view data);

}  // namespace html
