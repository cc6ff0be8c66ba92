/*
 * Checks the layout and pictures of a shown dialog and writes an image of it. The checks walk the
 * dialog and the visible dialogs nested in it, and collect faults as lines of text that begin with
 * the dialog's id. looksRight() joins these parts into one step for a dialog script and reports
 * each line as a failure of the test.
 */
#include "support/dialog_look.h"

#include <doctest/doctest.h>

#include <filesystem>

#include "platform/res/check.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/picture.h"
#include "platform/window/property_sheet.h"
#include "platform/window/tab.h"
#include "support/folder.h"

namespace vr {
namespace {

// Places are rounded to pixels one by one, so neighbours that touch may share one.
constexpr int kRoundingPixels = 1;

std::string describeControl(const CWnd& control) {
  return std::to_string(control.GetDlgCtrlID()) + " \"" + control.GetWindowText() + "\"";
}

// A plain text without words only keeps a place.
bool isSeen(const CWnd& control) {
  uint32_t style = control.GetStyle();
  // The type mask is compared with SS_RIGHT because left, centred and right-aligned texts have the
  // values 0 to 2; icons, frames and other kinds lie above.
  bool isBlank = control.GetClassName() == "STATIC" && (style & SS_TYPEMASK) <= SS_RIGHT &&
                 !(style & WS_BORDER) && control.GetWindowText().empty();
  return control.IsWindowVisible() && !isBlank;
}

// Compares the common part with the inner size. A control 100 wide that sticks out by 1 pixel
// still has 99 in common and passes; with 2 pixels it does not.
bool liesWithin(Rect inner, Rect outer) {
  Rect common = inner.intersected(outer);
  return common.width() >= inner.width() - kRoundingPixels &&
         common.height() >= inner.height() - kRoundingPixels;
}

// Tab controls and group boxes are meant to have controls inside them, so that is no overlap. A
// frame with exactly the same place as the control does not count as surrounding it.
bool surrounds(const CWnd& frame, const CWnd& control) {
  bool isFrame = dynamic_cast<const CTabCtrl*>(&frame) ||
                 (frame.GetClassName() == "BUTTON" && (frame.GetStyle() & BS_TYPEMASK) == BS_GROUPBOX);
  return isFrame && frame.GetWindowRect() != control.GetWindowRect() &&
         liesWithin(control.GetWindowRect(), frame.GetWindowRect());
}

bool controlsOverlap(const CWnd& a, const CWnd& b) {
  // Controls must share more than one pixel in both directions; a shared edge, however long, is
  // not enough.
  Rect common = a.GetWindowRect().intersected(b.GetWindowRect());
  return common.width() > kRoundingPixels && common.height() > kRoundingPixels && !surrounds(a, b) &&
         !surrounds(b, a);
}

bool hidesTabs(const CPropertySheet& sheet) {
  Rect tab;
  // The loop ends when GetItemRect fails for the index after the last tab.
  for (int i = 0; sheet.GetTabControl()->GetItemRect(i, tab); ++i)
    if (!liesWithin(tab, sheet.GetTabControl()->GetClientRect())) return true;
  return false;
}

// Calls take for the dialog and then, recursively, for the visible dialogs among its children.
// Pages and panels that are hidden are passed over with everything in them.
template <class Take>
void forEachShownDialog(const CDialog& dialog, Take&& take) {
  take(dialog, "dialog " + std::to_string(dialog.templateId()) + ": ");
  for (CWnd* child : dialog.children())
    if (auto* inner = dynamic_cast<CDialog*>(child); inner && inner->IsWindowVisible())
      forEachShownDialog(*inner, take);
}

// It scrolls then.
bool fillsScreen(const CDialog& dialog) {
  // Reaching the screen's size in one direction is enough, as such a dialog may hold controls
  // beyond its edge.
  const Size size = dialog.GetWindowRect().size();
  return size.cx >= GetSystemMetrics(SM_CXFULLSCREEN) || size.cy >= GetSystemMetrics(SM_CYFULLSCREEN);
}

}  // namespace

std::vector<std::string> layoutFaults(const CDialog& whole) {
  std::vector<std::string> faults;
  if (!whole.IsWindowVisible()) faults.push_back("the dialog is not shown");
  forEachShownDialog(whole, [&](const CDialog& dialog, const std::string& where) {
    std::vector<CWnd*> seen;
    for (CWnd* control : dialog.children()) {
      // Hidden and blank controls are left out here, so they neither cause faults nor enter the
      // list that others are compared with.
      if (!isSeen(*control)) continue;
      std::string name = where + describeControl(*control);
      if (isTextCut(*control)) faults.push_back(name + " is cut");
      if (!fillsScreen(dialog) && !liesWithin(control->GetWindowRect(), dialog.GetWindowRect()))
        faults.push_back(name + " leaves it");
      // Compares with the controls already passed, not with the whole list, so a pair is reported
      // once and no control meets itself.
      for (CWnd* other : seen)
        if (controlsOverlap(*control, *other))
          faults.push_back(name + " overlaps " + describeControl(*other));
      seen.push_back(control);
    }
    // A tab is no child window and is not found by the loop above, so a sheet's tabs need a check
    // of their own.
    if (auto* sheet = dynamic_cast<const CPropertySheet*>(&dialog); sheet && hidesTabs(*sheet))
      faults.push_back(where + "a tab is out of sight");
  });
  return faults;
}

std::vector<std::string> missingPictures(const CDialog& whole) {
  std::vector<std::string> faults;
  forEachShownDialog(whole, [&](const CDialog& dialog, const std::string& where) {
    // A sheet's id is that of its caption.
    auto* form =
        dynamic_cast<const CPropertySheet*>(&dialog) ? nullptr : resources().dialog(dialog.templateId());
    // Without a template, as for a sheet, there are no picture names to check; the pages inside
    // are still visited.
    if (!form) return;
    for (auto& fault : picturesMissingFor(*form, resources())) faults.push_back(where + fault);
  });
  return faults;
}

void writeLook(const Bitmap& picture, const std::string& name) {
  // The link leads to the running program, so the folder does not depend on the directory the test
  // was started from.
  auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "looks";
  std::filesystem::create_directories(folder);
  writeFile(folder / (name + ".png"), writePng(picture));
}

void writeLook(const CDialog& dialog, const std::string& name) {
  writeLook(pictureOf(dialog), name.empty() ? std::to_string(dialog.templateId()) : name);
}

// The name is captured by value because the step runs later, when the argument is gone.
std::function<bool(CDialog&)> looksRight(std::string name) {
  return [name](CDialog& dialog) {
    // Lets waiting messages, such as those for painting and layout, be handled before the dialog
    // is judged.
    PumpMessages();
    // Written before the checks, so there is a picture to look at when they fail.
    writeLook(dialog, name);
    std::vector<std::string> faults = layoutFaults(dialog);
    for (auto& missing : missingPictures(dialog)) faults.push_back(missing);
    // FAIL_CHECK goes on after a failure, so one run shows all the faults.
    for (auto& fault : faults) FAIL_CHECK(fault);
    return faults.empty();
  };
}

}  // namespace vr
