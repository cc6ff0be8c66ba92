/*
 * Asks for the file of an XML export and for whether its pictures go beside it. DoDataExchange
 * moves the check box into picturesBeside_, and askForXmlOptions has askWith run the dialog, whose
 * GetOptions turns the answers into options.
 */
#include "plugins/export/k7mxml/xml_dialog.h"

#include "dialogs/export-records.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {
namespace {

class XmlDialog : public OwnFileDialog {
 public:
  explicit XmlDialog(CWnd* parent) : OwnFileDialog(kTemplate, parent, "xml", textId::exportXml) {}

  ExportXmlOptions GetOptions() const { return {.fileName = chosenFile(), .multipleFiles = picturesBeside_}; }

 private:
  using enum xmlDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    OwnFileDialog::DoDataExchange(x);
    DDX_Check(x, kPictures, picturesBeside_);
  }
  // Only a file that is named has a place beside it.
  void UpdateControls() override { enable(kPictures, hasFile()); }

  // Counts only together with a file name.
  bool picturesBeside_ = true;
};

}  // namespace

FormatOptions askForXmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(XmlDialog(parent), form);
}

}  // namespace vr
