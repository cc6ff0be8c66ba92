#include "designer/menus/menus.h"

template <int step>
static void zoom(DesignWindow& w) {
  w.surface()->setZoom(step ? w.surface()->zoom() + step : 100);
}

// The keys lead into the fields only by this.
static void switchFields(DesignWindow& w) {
  w.showFields(!w.showsFields());
  vr::CWnd* const shown = w.showsFields() ? w.GetDlgItem(DesignWindow::kFields) : w.surface();
  shown->SetFocus();
}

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
      {.text = "Zoom &In", .run = zoom<25>, .contexts = KeepsText},
      {.text = "Zoom &Out", .run = zoom<-25>, .contexts = KeepsText},
      {.text = "&Actual Size", .run = zoom<0>, .contexts = KeepsText, .key = "Ctrl+0"},
  };
  return kCommands;
}
