#include "designer/menus/menus.h"

// Zooms the design, or the pages, whichever is shown. `step` is in percent, and 0 shows the actual size.
template <int step>
static void zoom(DesignWindow& w) {
  if (Surface* const surface = w.surface()) return surface->setZoom(step ? surface->zoom() + step : 100);
  if (step == 0) return w.pages().SetZoom(100);
  w.SendMessage(vr::WM_COMMAND, step > 0 ? ReportViews::kZoomIn : ReportViews::kZoomOut);
}

// Shows or hides the tree of fields, and gives it or the design the keyboard. No other key leads into the
// tree.
static void switchFields(DesignWindow& w) {
  w.showFields(!w.showsFields());
  vr::CWnd* const shown = w.showsFields() ? w.GetDlgItem(DesignWindow::kFields) : w.surface();
  shown->SetFocus();
}

// A command without `can` needs a design that is shown.
std::span<const Command> viewCommands() {
  static const Command kCommands[] = {
      {.text = "&Preview",
       .run = [](DesignWindow& w) { w.switchPreview(); },
       .can = always,
       .key = "Ctrl+F2",
       .picture = ToolPicture::Preview,
       .isChecked =
           [](DesignWindow& w) {
             return !w.surface();
           }},
      {.text = "&Refresh Data",
       .run = [](DesignWindow& w) { w.refreshPreview(); },
       .can = always,
       .key = "F5"},
      {.text = "&Close Subreport",
       .run = [](DesignWindow& w) { w.closeSubreport(); },
       .can = showsSubreport,
       .key = "Ctrl+W"},
      {""},
      {.text = "&Fields",
       .run = switchFields,
       .isChecked =
           [](DesignWindow& w) {
             return w.showsFields();
           }},
      {""},
      {.text = "Zoom &In", .run = zoom<25>, .can = always, .contexts = KeepsText, .key = "Ctrl++"},
      {.text = "Zoom &Out", .run = zoom<-25>, .can = always, .contexts = KeepsText, .key = "Ctrl+-"},
      {.text = "&Actual Size", .run = zoom<0>, .can = always, .contexts = KeepsText, .key = "Ctrl+0"},
  };
  return kCommands;
}
