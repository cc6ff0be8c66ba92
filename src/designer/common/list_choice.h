// A dialog that shows a prompt and rows, of which the user picks one or none.
#pragma once
#include <span>
#include <string>

#include "dialogs/list-choice.h"
#include "platform/window/window.h"

namespace vr {

struct ListChoiceRow {
  std::string text;
  bool selectable = true;  // Others can be seen, but not accepted.
};

enum class ListChoiceTemplate : uint16_t {
  OkCancel = listChoice::kTemplate,
  Done = fieldDataList::kTemplate,       // only to look at the rows
  PasteData = pasteDataList::kTemplate,  // with a Done button that chooses nothing
};

// `index` is the row that is selected first, if there is one, and then the chosen row. False: the user
// cancelled, and it stays as it was; or there was no selection, and it is -1.
bool RunListChoiceDialogText(CWnd* parent, std::string caption, std::string prompt,
                             std::span<const ListChoiceRow>, int& index,
                             ListChoiceTemplate = ListChoiceTemplate::OkCancel);
// Runs the dialog with texts of the resources. A text that is missing is empty.
bool RunListChoiceDialog(CWnd* parent, uint32_t captionId, uint32_t promptId, std::span<const ListChoiceRow>,
                         int& index, ListChoiceTemplate = ListChoiceTemplate::OkCancel);

}  // namespace vr
