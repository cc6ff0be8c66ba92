#include "designer/menus/menus.h"

template <int step>
static void zoom(DesignWindow& w) {
  w.surface()->setZoom(step ? w.surface()->zoom() + step : 100);
}

std::span<const Command> viewCommands() {
  static const Command kCommands[] = {
      {.text = "&Preview",
       .run = [](DesignWindow& w) { w.switchPreview(); },
       .can = always,
       .key = "F5",
       .picture = ToolPicture::Preview,
       .isChecked =
           [](DesignWindow& w) {
             return !w.surface();
           }},
      {.text = "&Close Subreport",
       .run = [](DesignWindow& w) { w.closeSubreport(); },
       .can = showsSubreport,
       .key = "Ctrl+W"},
      {""},
      {.text = "&Fields",
       .run = [](DesignWindow& w) { w.showFields(!w.showsFields()); },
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
