// Turns pages and group trees into HTML for viewers, through the library "hovmir32" (translator_api.h).
//
//   PageExportTranslator translator;
//   translator.Load();
//   translator.ConvertPage({epfFile, htmlFile, baseUrl, links}, groupPath, vrToolbarPageStyle, 1);
#pragma once
#include <string>

#include "model/enums.h"
#include "output/export/translator_api.h"
#include "platform/com/basics.h"
#include "platform/system/library.h"
#include "values/record_position.h"

namespace vr {

std::string GroupPathText(const GroupPath&);  // "2-1-4"

class PageExportTranslator {
 public:
  explicit PageExportTranslator(std::string library = "hovmir32.dll") : name_(std::move(library)) {}
  PageExportTranslator(const PageExportTranslator&) = delete;
  ~PageExportTranslator() { Unload(); }

  // Answers E_FAIL if there is no such library. One that is there and of no use answers S_OK: then the
  // conversions fail. Once loaded, further calls do nothing.
  HRESULT Load();
  void Unload();

  struct Conversion {
    const std::string &inputFile, &outputFile;
    const std::string& baseUrl;
    bool links = false;  // to groups, subreports and other pages
  };
  // All failures are E_FAIL; the output file may then hold anything. Of the toolbar only the bit
  // vrToolbarRefreshButton counts. Also called ExportPage and ExportTotaller.
  HRESULT ConvertPage(const Conversion&, const GroupPath&, VRHTMLPageStyle, VRHTMLToolbarStyle);
  // `open` is the group whose branch is shown open. `root`, where the tree begins, is not used: the groups in
  // the input file have their whole paths.
  HRESULT ConvertTotaller(const Conversion&, const GroupPath& root, const GroupPath& open);

 private:
  HRESULT convert(const Conversion&, uint16_t kind, const GroupPath&, const TranslatorOptions&);

  const std::string name_;
  Library library_;
  struct Entries {  // all of them, or none
    exEntry::EXInitialize* initialize = nullptr;
    exEntry::EXTerminate* terminate = nullptr;
    exEntry::EXInitPageExport* initPageExport = nullptr;
    exEntry::EXTermPageExport* termPageExport = nullptr;
    exEntry::EXFormatPage* formatPage = nullptr;
  } entries_;
  std::string openPath_, imageFolder_;  // TranslatorOptions points to their texts.
};

}  // namespace vr
