/*
 * Lets the user choose an export format and a destination in a modal dialog, and hands both back
 * through the caller's request. The offers of the loaded libraries go into one sorted list for
 * each box, and a row of the box is an index into that list, so both must keep the same order. The
 * last choices are kept outside the dialog by engineLocal, and they preselect a row when the
 * request names no offer that is in the list.
 */
#include "output/export/export_dialog.h"

#include <algorithm>

#include "dialogs/export.h"
#include "framework/base/thread_data.h"
#include "framework/dialogs/dialog.h"
#include "output/export/library_manager.h"
#include "platform/window/controls.h"

namespace vr {
namespace {

constexpr std::string_view kReportLibrary = "k7mvr", kTableLibrary = "k7modbc", kDiskLibrary = "k7tdisk";

template <class Offer>
bool comesFrom(const Offer& offer, std::string_view library) {
  // An offer without a library stands for no selection, so the pointer is tested before the name
  // is read.
  return offer.library && offer.library->GetBaseName() == library;
}

// What was chosen last, by name: the lists differ from one report to another.
struct LastChoice {
  std::string library;
  uint32_t id = 0;
  int row = 0;  // stands for a choice that is not in the list
};

struct LastExport {
  LastChoice format, destination{std::string(kDiskLibrary)};
};

// What one of the two boxes offers, sorted by name.
template <class Offer>
class OfferList {
 public:
  // Offers without a name are dropped first, so find() cannot reach them. The stable sort keeps
  // offers of equal name in the order in which their libraries gave them.
  OfferList(LastChoice& last, std::vector<Offer> offers) : last_(last), offers_(std::move(offers)) {
    std::erase_if(offers_, [](const Offer& offer) { return offer.GetName().empty(); });
    std::ranges::stable_sort(offers_, {}, &Offer::GetName);
  }

  void Fill(CComboBox& box, const Offer& preselected) const {
    for (const Offer& offer : offers_) box.AddString(offer.GetName());
    // The request goes first, then the last choice by library and id, then its old row cut to the
    // list: row 5 in a list of 3 gives min(5, 2) = 2. An empty list gives -1, which selects
    // nothing.
    int row = preselected.library ? find(preselected.library->GetBaseName(), preselected.GetId()) : -1;
    if (row < 0) row = find(last_.library, last_.id);
    if (row < 0) row = std::min(last_.row, int(offers_.size()) - 1);
    box.SetCurSel(row);
  }

  Offer GetOffer(int row) const {
    return row >= 0 && row < int(offers_.size()) ? offers_[size_t(row)] : Offer();
  }
  // Without a valid row the earlier choice stays as it was.
  void Remember(int row) {
    if (const Offer offer = GetOffer(row); offer.library)
      last_ = {offer.library->GetBaseName(), offer.GetId(), row};
  }
  int find(std::string_view library, uint32_t id) const {
    const auto found = std::ranges::find_if(
        offers_, [&](const Offer& offer) { return comesFrom(offer, library) && offer.GetId() == id; });
    return found == offers_.end() ? -1 : int(found - offers_.begin());
  }

 private:
  // Refers to the stored choice itself, which must outlive the list.
  LastChoice& last_;
  std::vector<Offer> offers_;
};

// The format library for reports is offered only when a whole report is exported.
std::vector<ExportFormat> formatsFor(ExportedPart part) {
  std::vector<ExportFormat> formats;
  for (const auto& library : ExportDllManager::GetFormatLibraries())
    if (part == ExportedPart::Report || library->GetBaseName() != kReportLibrary)
      std::ranges::move(ExportDllManager::GetFormats(library), std::back_inserter(formats));
  return formats;
}

std::vector<ExportDestination> allDestinations() {
  std::vector<ExportDestination> destinations;
  for (const auto& library : ExportDllManager::GetDestinationLibraries())
    std::ranges::move(ExportDllManager::GetDestinations(library), std::back_inserter(destinations));
  return destinations;
}

class VExportDialog : public QMDialog {
 public:
  VExportDialog(CWnd* parent, ExportedPart part, ExportRequest& request)
      : QMDialog(kTemplate, parent),
        request_(request),
        formats_(engineLocal<LastExport>().format, formatsFor(part)),
        destinations_(engineLocal<LastExport>().destination, allDestinations()) {}

 private:
  using enum exportDialog::Id;

  bool OnInitDialog() override {
    destinations_.Fill(control<CComboBox>(kDestination), request_.destination);
    formats_.Fill(control<CComboBox>(kFormat), request_.format);
    return QMDialog::OnInitDialog();
  }

  // A database table needs no destination.
  void UpdateControls() override {
    const bool makesTable = comesFrom(formats_.GetOffer(selectedRow(kFormat)), kTableLibrary);
    // If the disk destination is not in the list, find() gives -1 and the box is left without a
    // selection.
    if (makesTable) control<CComboBox>(kDestination).SetCurSel(destinations_.find(kDiskLibrary, 0));
    enable(kDestination, !makesTable);
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      // A format that was picked is offered again, even if the dialog is cancelled.
      case command(kFormat, CBN_CLOSEUP): remember(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void remember() {
    formats_.Remember(selectedRow(kFormat));
    destinations_.Remember(selectedRow(kDestination));
  }

  void OnOK() override {
    // The request is written only here, so a cancelled dialog leaves it unchanged. A box without a
    // selection yields an offer whose library is null.
    remember();
    request_.format = formats_.GetOffer(selectedRow(kFormat));
    request_.destination = destinations_.GetOffer(selectedRow(kDestination));
    QMDialog::OnOK();
  }

  ExportRequest& request_;
  OfferList<ExportFormat> formats_;
  OfferList<ExportDestination> destinations_;
};

}  // namespace

bool ShowExportDialog(CWnd* parent, ExportedPart part, ExportRequest& request) {
  return VExportDialog(parent, part, request).DoModal() == IDOK;
}

}  // namespace vr
