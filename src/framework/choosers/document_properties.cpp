/*
 * Runs a modal sheet of two pages over a document's summary. The first page copies the texts and
 * the preview flag into its own members when it is built, the exchange moves them between those
 * members and the controls, and only after OK are they written back, so cancelling leaves the
 * document as it was. The second page refers to the summary itself and only shows values. A
 * document without a summary gets no sheet, because both pages dereference the summary during
 * construction.
 */
#include "framework/choosers/document_properties.h"

#include <map>

#include "dialogs/document-properties.h"
#include "framework/dialogs/property_sheet.h"
#include "framework/document/document.h"
#include "framework/document/summary_info.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr {
namespace {

class SummaryPage : public QMPropertyPage {
 public:
  SummaryPage(QMDoc& document, PropertiesAccess access)
      : QMPropertyPage(kTemplate),
        access_(access),
        application_(document.GetSummaryInfo()->GetAppName()),
        savePreview_(document.savePreview) {
    // The id of the edit is the key, so the exchange can walk the texts without knowing the
    // fields.
    for (const Field& field : kFields) texts_[field.edit] = (document.GetSummaryInfo()->*field.get)();
  }

  void writeTo(QMDoc& document) const {
    // The map is const here, which rules out []. The constructor stored a text for each row of
    // kFields, so at() finds them all.
    for (const Field& field : kFields) (document.GetSummaryInfo()->*field.set)(texts_.at(field.edit));
    document.SetSavePreview(savePreview_);
  }

 private:
  using enum summaryPage::Id;
  // Ties an edit control to the getter and the setter of its text. Loading, saving and locking all
  // loop over these rows.
  struct Field {
    uint16_t edit;
    std::string (SummaryInfo::*get)() const;
    void (SummaryInfo::*set)(std::string_view);
  };
  static constexpr Field kFields[] = {
      {kAuthor, &SummaryInfo::GetAuthor, &SummaryInfo::SetAuthor},
      {kKeywords, &SummaryInfo::GetKeywords, &SummaryInfo::SetKeywords},
      {kSubject, &SummaryInfo::GetSubject, &SummaryInfo::SetSubject},
      {kComments, &SummaryInfo::GetComments, &SummaryInfo::SetComments},
      {kTemplateName, &SummaryInfo::GetTemplate, &SummaryInfo::SetTemplate},
      {kTitle, &SummaryInfo::GetTitle, &SummaryInfo::SetTitle},
  };

  void DoDataExchange(CDataExchange& x) override {
    for (auto& [edit, text] : texts_) DDX_Text(x, edit, text);
    DDX_Text(x, kApplication, application_);
    DDX_Check(x, kSavePreview, savePreview_);
  }

  void UpdateControls() override {
    const bool editable = access_ == PropertiesAccess::Editable;
    // A read-only edit still lets its text be selected and copied. A check box has no such state,
    // so it is disabled instead.
    for (const Field& field : kFields) control<CEdit>(field.edit).SetReadOnly(!editable);
    enable(kSavePreview, editable);
  }

  PropertiesAccess access_;
  std::map<uint16_t, std::string> texts_;  // by their edits
  std::string application_;
  bool savePreview_;
};

class StatisticsPage : public QMPropertyPage {
 public:
  explicit StatisticsPage(const SummaryInfo& summary) : QMPropertyPage(kTemplate), summary_(summary) {}

 private:
  using enum statisticsPage::Id;

  void DoDataExchange(CDataExchange& x) override {
    // The values travel only to the controls; there is nothing to take back.
    if (x.save) return;
    setText(kLastSavedBy, summary_.GetLastAuthor());
    setText(kRevision, summary_.GetRevision());
    // Without a time of creation no editing time is shown either, even if one is stored.
    setText(kEditingTime, summary_.GetCreateTimeText().empty() ? "" : summary_.GetEditTimeText());
    setText(kLastPrinted, summary_.GetLastPrintedText());
    setText(kCreated, summary_.GetCreateTimeText());
    setText(kLastSaved, summary_.GetSaveTimeText());
  }

  // A reference, so the summary must outlive the page.
  const SummaryInfo& summary_;
};

class DocumentPropertiesSheet : public QMPropertySheet {
 public:
  DocumentPropertiesSheet(QMDoc& document, CWnd* parent, PropertiesAccess access)
      : QMPropertySheet(textId::documentProperties, parent),
        document_(document),
        summary_(document, access),
        statistics_(*document.GetSummaryInfo()) {
    // The document is written only after the sheet has closed, so there is nothing that Apply
    // could do.
    ShowApplyButton(false);
    AddPage(summary_);
    AddPage(statistics_);
  }

  int DoModal() override {
    const int result = QMPropertySheet::DoModal();
    // This reads the page's members and not its controls, so it works after the modal loop has
    // ended.
    if (result == IDOK) summary_.writeTo(document_);
    return result;
  }

 private:
  QMDoc& document_;
  SummaryPage summary_;
  StatisticsPage statistics_;
};

}  // namespace

bool editDocumentProperties(CWnd* parent, QMDoc& document, PropertiesAccess access) {
  // The summary is tested first; the sheet must not be constructed without one.
  return document.GetSummaryInfo() && DocumentPropertiesSheet(document, parent, access).DoModal() == IDOK;
}

}  // namespace vr
