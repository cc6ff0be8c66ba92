// Any bytes are read as a group tree for viewers without harm, and every group that was read stands in the
// document.
#include <cstdlib>
#include <tuple>

#include "plugins/translation/hovmir32/documents.h"

using namespace vr;

static size_t countOf(std::string_view text, std::string_view part) {
  size_t count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
  return count;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  GroupTree tree;
  std::ignore = ReadGroupTree(std::string(reinterpret_cast<const char*>(data), size), tree);
  const std::string document = treeDocument(tree, {.links = size % 2 == 0});
  if (countOf(document, "<li>") != tree.groups.size()) abort();
  return 0;
}
