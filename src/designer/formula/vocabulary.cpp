/*
 * Builds the offers of the trees beside a formula and turns them into tree nodes. A source's Build
 * adds items in the order of the tree, each with its level; Refresh runs it when the offer for the
 * current syntax is out of date. FillTree makes nodes that point at these items, so a tree must be
 * filled again after a rebuild. The source for a server's scalar functions is here as well.
 */
#include "designer/formula/vocabulary.h"

#include "database/access/table_info.h"
#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/quoted_string.h"
#include "platform/window/image_list.h"
#include "text_ids.h"

namespace vr {
namespace {

enum PictureOfItem : int { FolderPicture = 1, LeafPicture };
constexpr int kLowestFolder = 1;  // Functions with several lists of arguments look like the others.
constexpr char kCaretMark = '!';

}  // namespace

// ---- The items

ErrorCode VFormulaTreeSource::Refresh() {
  if (offer().upToDate) return 0;
  offer() = {};
  // A failed Build leaves the items added so far and the offer out of date, so the next call tries
  // again.
  if (auto e = Build()) return e;
  offer().upToDate = true;
  return 0;
}

void VFormulaTreeSource::AddItem(int level, std::string text, std::string insertion) {
  // "Left (!, )" becomes "Left (, )" with the caret at 6. Without a mark npos is cut to the
  // length, which puts the caret at the end.
  const size_t caret = std::min(insertion.find(kCaretMark), insertion.size());
  if (caret < insertion.size()) insertion.erase(caret, 1);
  offer().items.emplace_back(level, std::move(text), std::move(insertion), caret);
}

void VFormulaTreeSource::AddHeading(int level, uint32_t text) {
  AddItem(level, resourceText(text));
}

// Goes round AddItem, which would take a "!" in the name for the caret's mark.
void VFormulaTreeSource::AddName(int level, std::string name) {
  std::string literal = QuotedStringCodec().QuoteString(name);
  const size_t end = literal.size();
  offer().items.emplace_back(level, std::move(name), std::move(literal), end);
}

void VFormulaTreeSource::AddWord(std::string_view name) {
  offer().words.append(" ").append(name);
}

// ---- The tree

ErrorCode VFormulaTreeSource::FillTree(QMTreeCtrl& tree, bool sorted) {
  if (!tree.handle()) return 0;
  tree.DeleteAllItems();
  // Without a bitmap the call answers how many pictures the tree has. It gets ours only once.
  if (tree.SetImageListFromBitmap(nullptr) <= FolderPicture)
    if (const std::optional<Bitmap> pictures = LoadBitmap(std::to_string(pictures_)))
      tree.SetImageListFromBitmap(&*pictures);

  // A failure is answered at the end, after the items that there are have been shown.
  const ErrorCode failure = Refresh();
  const std::deque<VFormulaTreeItem>& items = GetItems();
  std::vector<HTREEITEM> parents;  // by level
  for (auto item = items.begin(); item != items.end(); ++item) {
    const bool hasChildren = std::next(item) != items.end() && std::next(item)->level > item->level;
    // Drops the nodes that are not above this item. With levels 0, 1, 2, 1 the last item cuts
    // three parents to one, the root. A level may exceed the one before by 1 at most.
    parents.resize(size_t(item->level));
    const HTREEITEM node =
        tree.InsertItem(item->GetText(), parents.empty() ? 0 : parents.back(), 0,
                        hasChildren && item->level <= kLowestFolder ? FolderPicture : LeafPicture,
                        hasChildren, reinterpret_cast<uintptr_t>(&*item));
    parents.push_back(node);
  }
  // A node's children are sorted before the walk enters them, so it follows the new order.
  if (sorted)
    for (HTREEITEM node = tree.GetRootItem(); node; node = nextItemInDepth(tree, node))
      tree.SortChildren(node);
  tree.Invalidate();
  return failure;
}

// A tree that can't have all is better than none.
ErrorCode VFormulaTreeSource::FillRoot(VSimpleTree& tree) {
  if (auto e = FillTree(tree, /*sorted=*/false)) QMReportError(e, &tree);
  return 0;
}

// ---- Functions of a server

VSQLFunctionTreeSource::VSQLFunctionTreeSource(DBDatabaseDefinition& database)
    : VFormulaTreeSource(kFunctionPictures), database_(database) {}

ErrorCode VSQLFunctionTreeSource::Build() {
  AddHeading(0, textId::functionTreeRoot);
  std::vector<DBScalarFunction> functions;
  if (auto e = database_.GetScalarFunctions(functions)) return e;
  for (int group = DBScalarFunction::Conversion; group <= DBScalarFunction::DateTime; ++group) {
    bool isFirst = true;
    for (const DBScalarFunction& function : functions) {
      if (function.group != group) continue;
      // The heading waits for the first function, so empty groups don't show. The texts must stand
      // in the order of the groups.
      if (std::exchange(isFirst, false)) AddHeading(1, textId::serverFunctionCategories + uint32_t(group));
      AddFunction(function);
    }
  }
  return 0;
}

// An escaped "left" with two arguments shows as "LEFT( , )" and inserts "{fn LEFT(, )}", with the
// caret at 9, behind the parenthesis.
void VSQLFunctionTreeSource::AddFunction(const DBScalarFunction& function) {
  const std::string name = upperText(function.name);
  std::string shown = name, inserted = function.escaped ? "{fn " + name : name;
  const auto append = [&](std::string_view toShown, std::string_view toInserted) {
    shown += toShown;
    inserted += toInserted;
  };
  if (!function.withoutParentheses) append("(", "(");
  if (!function.arguments.empty()) append(" ", "!");
  for (size_t i = 1; i < function.arguments.size(); ++i) append(", ", ", ");
  if (!function.withoutParentheses) append(")", ")");
  if (function.escaped) inserted += "}";
  AddWord(name);
  AddItem(2, std::move(shown), std::move(inserted));
}

}  // namespace vr
