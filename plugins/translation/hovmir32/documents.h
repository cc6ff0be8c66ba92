// What the library writes: one page, or the tree of a report's groups, as an HTML document.
#pragma once
#include <string>

#include "output/content/group_tree_api.h"
#include "output/content/page_reader_api.h"
#include "output/export/translator_api.h"

namespace vr {

// What EXInitPageExport is given (translator_api.h has the members), with texts of its own. A text that the
// caller leaves out is empty.
struct TranslationRequest {
  std::string inputFile, outputFile, baseUrl, group;
  uint16_t kind = kPageSource;
  bool links = false, toolbar = false;
  std::string linkTarget, openPath, pageFrame;
  uint16_t pageStyle = 0;
};

std::string pageDocument(const PageContent&, const TranslationRequest&);
std::string treeDocument(const GroupTree&, const TranslationRequest&);

}  // namespace vr
