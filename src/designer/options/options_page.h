// The pages of the sheet "Default Settings", which show the user's options. What differs between such pages
// is a table for each group of options:
//
//   constexpr FormatRow<SavedDataOptions> kRows[] =
//   {check<&SavedDataOptions::Use70TextCompatability>(17703)};
//
//   SomeOptionsPage::SomeOptionsPage() : OptionsPage(kTemplate) { AddOptions(GetSavedDataOptions, kRows); }
//
// A page works on a copy. Only what the user has changed there returns to the options in force.
#pragma once
#include <memory>
#include <vector>

#include "designer/format/format_rows.h"

namespace vr {

class OptionsPage : public FormatRowsPage {
 public:
  using FormatRowsPage::FormatRowsPage;

  virtual void LoadOptions();  // Call it before the page opens.
  virtual void SaveOptions();  // Call it after OK, also when the page was never shown.

 protected:
  // Answers the page's copy, which may also be changed without a row.
  template <class Group>
  Group& AddOptions(Group& (*inForce)(), std::type_identity_t<std::span<const FormatRow<Group>>> rows = {}) {
    auto copy = std::make_unique<CopyOf<Group>>(inForce, rows);
    Group& edited = copy->edited;
    AddRows(edited, rows);
    copies_.push_back(std::move(copy));
    return edited;
  }
  void BrowseForFolder(uint16_t edit);  // The edit gets the folder that the user chooses.

 private:
  struct Copy {
    virtual ~Copy() = default;
    virtual void Load() = 0;
    virtual void Save() const = 0;
  };
  template <class Group>
  struct CopyOf : Copy {
    CopyOf(Group& (*options)(), std::span<const FormatRow<Group>> shown) : inForce(options), rows(shown) {}
    void Load() override { edited = before = inForce(); }
    void Save() const override {
      inForce().Merge(edited, before);
      for (const FormatRow<Group>& row : rows)  // Merge leaves out what is never stored.
        if (const RowValue value = row.get(edited); value != row.get(before)) row.set(inForce(), value);
    }

    Group& (*const inForce)();
    const std::span<const FormatRow<Group>> rows;
    Group edited, before;
  };

  std::vector<std::unique_ptr<Copy>> copies_;
};

// Opens the sheet with these pages. False: the user cancelled it, and nothing has changed.
bool ChangeOptions(CWnd* parent, const std::vector<OptionsPage*>& pages);

}  // namespace vr
