// 20,000 rows into a tree and a list: all are selected, the selection is walked, and the control is emptied.
#include <QApplication>
#include <QListWidget>
#include <QTreeWidget>

#include "compare.h"
#include "framework/controls/list_boxes.h"
#include "framework/controls/tree_control.h"
#include "platform/window/application.h"

using namespace vr;

namespace {
// That makes 200 branches, each a root with 99 children.
constexpr int kRows = 20000, kRowsOfABranch = 100;
constexpr Rect kPlace{0, 0, 300, 400};
using Texts = std::vector<std::string>;

// The sum that each walk over a selection must reach, so a skipped or repeated row aborts the
// benchmark.
size_t bytesOf(const Texts& texts) {
  size_t bytes = 0;
  for (auto& text : texts) bytes += text.size();
  return bytes;
}

void ourTree(QMTreeCtrl& tree, const Texts& texts) {
  HTREEITEM branch = 0, last = 0;
  for (int i = 0; i < kRows; ++i) {
    // Row 0 has no remainder and becomes a root, so branch is set before the first child needs it.
    // Rows 100, 200 and so on start the next branches.
    if (i % kRowsOfABranch)
      last = tree.InsertChildItem(branch, texts[i]);
    else
      branch = tree.InsertRootItem(texts[i]);
  }
  for (branch = tree.GetRootItem(); branch; branch = tree.GetNextSiblingItem(branch))
    tree.Expand(branch, true);
  // The range runs from row 19,999 back to the first root, over branches that are all expanded by
  // now. The byte count below confirms that it takes in every row.
  must(tree.SelectItems(last, tree.GetRootItem()));
  // Lets the control handle its waiting messages within its own timing, not in the turn of the
  // peer.
  PumpMessages();
  size_t bytes = 0;
  for (HTREEITEM item = tree.GetFirstSelectedItem(); item; item = tree.GetNextSelectedItem(item))
    bytes += tree.GetItemText(item).size();
  must(bytes == bytesOf(texts));
  tree.DeleteAllItems();
  PumpMessages();
}

void peerTree(QTreeWidget& tree, const Texts& texts) {
  QTreeWidgetItem* branch = nullptr;
  for (int i = 0; i < kRows; ++i) {
    QStringList text{QString::fromStdString(texts[i])};
    // Each item belongs to the parent given here, so clear() deletes them all.
    if (i % kRowsOfABranch)
      new QTreeWidgetItem(branch, text);
    else
      branch = new QTreeWidgetItem(&tree, text);
  }
  // Comes before selectAll, which takes only the rows that are laid out; children of a closed
  // branch would be missing from the sum.
  tree.expandAll();
  tree.selectAll();
  QApplication::processEvents();
  size_t bytes = 0;
  for (auto* item : tree.selectedItems()) bytes += item->text(0).toStdString().size();
  must(bytes == bytesOf(texts));
  tree.clear();
  QApplication::processEvents();
}

void ourList(QMExtentListBox& list, const Texts& texts) {
  for (auto& text : texts) list.AddString(text);
  // -1 stands for all rows at once, as the byte count below confirms.
  list.SetSel(-1);
  PumpMessages();
  size_t bytes = 0;
  for (int row : list.GetSelItems()) bytes += list.GetText(row).size();
  must(bytes == bytesOf(texts));
  list.ResetContent();
  PumpMessages();
}

// It measures each row too, to know how far it scrolls.
void peerList(QListWidget& list, const Texts& texts) {
  for (auto& text : texts) list.addItem(QString::fromStdString(text));
  list.selectAll();
  QApplication::processEvents();
  size_t bytes = 0;
  for (auto* item : list.selectedItems()) bytes += item->text().toStdString().size();
  must(bytes == bytesOf(texts));
  list.clear();
  QApplication::processEvents();
}

// Extended selection is needed: in Qt's single selection mode selectAll() does nothing. The view
// gets the size of our control.
template <class View>
void showPeer(View& view) {
  view.setSelectionMode(QAbstractItemView::ExtendedSelection);
  view.resize(kPlace.width(), kPlace.height());
  view.show();
}
}  // namespace

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  QApplication application(argc, argv);
  keepFreedMemory();
  Texts texts;
  // The largest product, 19,999 * 7919 = 158,372,081, still fits an int.
  for (int i = 0; i < kRows; ++i) texts.push_back("Customer.Field " + std::to_string(i * 7919));

  // One control serves all the rounds, so each run must leave it empty for the next.
  QMTreeCtrl tree;
  must(tree.Create(WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT, kPlace, nullptr, 1, true));
  QTreeWidget treeWidget;
  // Lets the tree take the height of one row for all of them.
  treeWidget.setUniformRowHeights(true);
  showPeer(treeWidget);
  compare(
      "controls_tree", "QTreeWidget", [&] { ourTree(tree, texts); }, [&] { peerTree(treeWidget, texts); });

  QMExtentListBox list;
  must(list.CreateEx(0, list.windowClass(), {}, WS_VISIBLE | LBS_EXTENDEDSEL, kPlace, nullptr, 2));
  QListWidget listWidget;
  showPeer(listWidget);
  compare(
      "controls_list", "QListWidget", [&] { ourList(list, texts); }, [&] { peerList(listWidget, texts); });
}
