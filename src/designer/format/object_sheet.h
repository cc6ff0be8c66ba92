// The Format Editor: a sheet of pages over a copy of an object's formats. Nothing reaches the object before
// the sheet is asked for it:
//
//   VObjectPropertySheet sheet(parent, object);
//   if (sheet.DoModal() == IDOK) document.ConfirmAndSubmitCommand(sheet.AddChangeCommands());
//
// Sheets for other kinds of objects derive from it. Their constructors add their pages, in the order of the
// tabs, and CollectChanges adds what only they have.
#pragma once
#include "designer/format/border_page.h"
#include "designer/format/common_page.h"
#include "designer/format/format_changes.h"
#include "designer/format/objects/hyperlink_page.h"

namespace vr {

// The page on which a sheet opens. One without such a page opens on its first.
enum class FormatTab { Common, Value, Border, Font, Picture, Subreport, Hyperlink, Paragraph };

FormulaOwner formulasOf(RDReportObject&);

class VObjectPropertySheet : public QMPropertySheet {
 public:
  VObjectPropertySheet(CWnd* parent, RDReportObject&, FormatTab start = FormatTab::Common);

  // Answers what gives the object all that was changed, as one step of the history. Null: nothing was
  // changed, or the user was told why it failed.
  virtual std::unique_ptr<QMCommand> AddChangeCommands();
  virtual void CollectChanges(FormatCommands&) const;  // the same, for a step that concerns other objects too

  // The formats as they were, and as they are now: other selected objects take the difference by
  // AddObjectChanges.
  const FormatSample& GetSampleBefore() const { return before_; }
  const FormatSample& GetSample() const { return sample_; }

 protected:
  // The constructor for a derived sheet, which adds the pages itself. There may be no object.
  VObjectPropertySheet(CWnd* parent, RDReportObject*, FormatSample, const FormulaOwner&, FormatTab start);
  void Add(VFormatPage&, FormatTab);
  void Add(QMPropertyPage&, FormatTab);  // a page that edits no sample

  RDReportObject* const object_;
  const FormatSample before_;
  FormatSample sample_;
  const FormulaOwner owner_;
  VCommonFormatPage common_;
  VBorderFormatPage border_;
  VHyperlinkPage hyperlink_;

 private:
  const FormatTab start_;
};

}  // namespace vr
