// What the trees beside a formula's text offer: functions, operators, and what the report or its server adds.
//
//   VFunctionTreeSource functions_;
//   functions_.SetContext(&report);
//   functions_.SetOptions(FunctionTreeOptions::For(formula));
//   VSimpleTree tree_{functions_};  // Each node's data is its VFormulaTreeItem.
#pragma once
#include <deque>

#include "designer/controls/simple_tree.h"
#include "designer/fields/dialog_list_item.h"
#include "formula/host.h"

namespace vr {

class DBDatabaseDefinition;
class RDFormulaFieldDefinition;
class RDReportDefinition;

// A folder inserts nothing.
class VFormulaTreeItem final : public VFormulaExampleListItem {
 public:
  static constexpr size_t kBehindText = std::string::npos;

  VFormulaTreeItem(int itsLevel, std::string text, std::string insertion, size_t caretWithin)
      : VFormulaExampleListItem(std::move(text), true, std::move(insertion)),
        level(itsLevel),
        caret(caretWithin) {}

  const int level;     // 0: the root
  const size_t caret;  // Where it stands in the insertion text afterwards, in bytes.
};

class VFormulaTreeSource : public VSimpleTreeOwner {
 public:
  // Replaces what the tree shows. After a failure it shows what there is.
  ErrorCode FillTree(QMTreeCtrl&, bool sorted);

  ErrorCode Refresh();  // Builds the items, unless they are up to date.
  const std::deque<VFormulaTreeItem>& GetItems() const { return items_; }  // in the order of the tree
  // The names among them that the language doesn't have, each after a blank, for an editor's colours.
  const std::string& GetWordList() const { return words_; }

  ErrorCode FillRoot(VSimpleTree& tree) override { return FillTree(tree, false); }
  ErrorCode FillChildren(VSimpleTree&, HTREEITEM) override { return 0; }

 protected:
  explicit VFormulaTreeSource(uint32_t pictures) : pictures_(pictures) {}

  virtual ErrorCode Build() = 0;
  void MarkOutOfDate() { upToDate_ = false; }
  // A "!" in the insertion text marks the caret's place.
  void AddItem(int level, std::string text, std::string_view markedInsertion = {});
  void AddText(int level, const std::string& text);  // which is inserted in quotes
  void AddWord(std::string_view name);

 private:
  const uint32_t pictures_;
  std::deque<VFormulaTreeItem> items_;
  std::string words_;
  bool upToDate_ = false;
};

// What a formula can use because it formats something.
struct FunctionTreeOptions {
  int32_t formatAttribute = 0;  // 0: it formats nothing
  bool hasCurrentFieldValue = false;
  std::vector<std::string> gridNames;  // of the rows and columns that GridRowColumnValue knows

  static FunctionTreeOptions For(const RDFormulaFieldDefinition&);
};

class VFunctionTreeSource final : public VFormulaTreeSource {
 public:
  VFunctionTreeSource();
  void SetOptions(FunctionTreeOptions);
  void SetContext(RDReportDefinition*);  // It has the alerts and the printer's fonts.
  void SetSyntax(FLSyntax);

 private:
  ErrorCode Build() override;

  FunctionTreeOptions options_;
  RDReportDefinition* report_ = nullptr;
  FLSyntax syntax_ = FLSyntax::Vantrel;
};

class VOperatorTreeSource final : public VFormulaTreeSource {
 public:
  explicit VOperatorTreeSource(bool ofSQL = false);
  void SetSyntax(FLSyntax);

 private:
  ErrorCode Build() override;

  const bool ofSQL_;
  FLSyntax syntax_ = FLSyntax::Vantrel;
};

// The scalar functions of a database server.
class VSQLFunctionTreeSource final : public VFormulaTreeSource {
 public:
  explicit VSQLFunctionTreeSource(DBDatabaseDefinition&);

 private:
  ErrorCode Build() override;

  DBDatabaseDefinition& database_;
};

}  // namespace vr
