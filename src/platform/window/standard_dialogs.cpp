/*
 * Finds the templates of standard dialogs and merges a program's own controls into them. Layout
 * parts refer to controls by index, so a merge has to keep the list of controls and the rules in
 * step.
 */
#include "platform/window/standard_dialogs.h"

#include "platform/base/error.h"
#include "platform/res/layout.h"

namespace vr {

const DialogTemplate& standardDialog(uint16_t id) {
  if (auto* t = resources().dialog(id)) return *t;
  // Loaded once, at the first number that the loaded resources lack, and kept, so the returned
  // reference stays valid. If loading fails, the empty set is kept as well.
  static const Resources folder = loadResources(resourceFolder()).value_or(Resources());
  auto* t = folder.dialog(id);
  if (!t) throw CResourceException("dialog " + std::to_string(id) + " is missing");
  return *t;
}

DialogTemplate withControls(const DialogTemplate& standard, const DialogTemplate& own, uint16_t place) {
  DialogTemplate all = standard;
  all.controls = own.controls;
  all.controls.insert(all.controls.end(), standard.controls.begin(), standard.controls.end());
  auto rules = std::make_shared<LayoutRules>(*own.rules);
  LayoutPart content = standard.rules->dialog;
  content.margins = {};
  content.across = Across::Grow;
  // The standard controls follow the program's own in the list, so their numbers grow.
  forEachPartWithin(content, [&](LayoutPart& p) {
    // With three controls of the program's own, the standard control 2 becomes 5. Negative numbers
    // name no control and stay.
    if (p.control >= 0) p.control += int(own.controls.size());
  });
  // The part of the program's layout that holds the control `place`.
  LayoutPart* held = nullptr;
  forEachPartWithin(rules->dialog, [&](LayoutPart& p) {
    if (p.control >= 0 && all.controls[size_t(p.control)].id == place) held = &p;
  });
  if (held) {
    // Hidden and not erased, because erasing it would shift the index of each control after it.
    all.controls[size_t(held->control)].style |= StyleHidden;
    *held = std::move(content);
  } else {
    LayoutRow row;
    row.places.push_back({std::move(content)});
    rules->dialog.rows.insert(rules->dialog.rows.begin(), std::move(row));
  }
  all.rules = std::move(rules);
  all.units = layoutDialog(all, standard.units).units;
  return all;
}

}  // namespace vr
