// Asks the user for a folder on a mail server, and what the files look like there.
#pragma once
#include <optional>
#include <string>

namespace vr {

class CWnd;

struct PostingPlace {
  std::string profile, password, folder;
  bool isDocument;  // with the report's title and comments
};
std::optional<PostingPlace> askForPostingPlace(CWnd* parent, PostingPlace);  // Nothing: the user cancelled.

}  // namespace vr
