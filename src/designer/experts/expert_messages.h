// The messages between an expert's sheet and its page. All are sent.
//
// A sheet makes the page of a tab when that is chosen, and a page object never outlives its tab: what the
// user chooses lies in the expert's settings. Before another tab is shown, and before the expert finishes,
// the sheet asks the page whether it may be left, saves it by UpdateData(true) and destroys it. After a no
// the page and its tab stay, and the page has put the focus where something is wrong.
#pragma once
#include "framework/dialogs/private_messages.h"
#include "platform/window/window.h"

namespace vr {

// ---- To the page. 0: it stays.
inline constexpr uint32_t EXPERT_MSG_MAY_LEAVE = QM_QUERY_CLOSE;

// ---- To the sheet
// There is to be a second tab, "Links". Later requests do nothing.
inline constexpr uint32_t EXPERT_MSG_SHOW_LINKS_TAB = 2568;
inline constexpr uint32_t EXPERT_MSG_ENABLE_FINISH = 2578, EXPERT_MSG_ENABLE_NEXT = 2582;  // wParam: 0 or 1
// Shows the page of the tab in wParam. The present one is saved but not asked, and made anew if it is that.
inline constexpr uint32_t EXPERT_MSG_GO_TO_TAB = 2584;
inline constexpr uint32_t EXPERT_MSG_SUBREPORT_CHOICE = 1541;  // The sheet hands it on to its page.

inline void SendWizardCommand(CWnd* sheet, bool enableFinish) {
  if (sheet) sheet->SendMessage(EXPERT_MSG_ENABLE_FINISH, enableFinish);
}

}  // namespace vr
