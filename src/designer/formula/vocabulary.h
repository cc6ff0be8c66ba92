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
struct DBScalarFunction;

// A folder inserts nothing.
class VFormulaTreeItem final : public VFormulaExampleListItem {
 public:
  VFormulaTreeItem(int itsLevel, std::string text, std::string insertion, size_t caretPlace)
      : VFormulaExampleListItem(std::move(text), /*selectable=*/true, std::move(insertion)),
        level(itsLevel),
        caret(caretPlace) {}

  const int level;     // 0: the root
  const size_t caret;  // where it stands in the insertion text afterwards, in bytes
};

class VFormulaTreeSource : public VSimpleTreeOwner {
 public:
  // Replaces what the tree shows. After a failure it shows the items that there are.
  ErrorCode FillTree(QMTreeCtrl&, bool sorted);

  void SetSyntax(FLSyntax syntax) { syntax_ = syntax; }  // Each has items of its own, which are built once.
  ErrorCode Refresh();                                   // Builds the items, unless they are up to date.
  const std::deque<VFormulaTreeItem>& GetItems() const { return offer().items; }  // in the order of the tree
  // The names among them that the language doesn't have, each after a blank, for an editor's colours.
  const std::string& GetWordList() const { return offer().words; }

  ErrorCode FillRoot(VSimpleTree&) override;
  ErrorCode FillChildren(VSimpleTree&, HTREEITEM) override { return 0; }

 protected:
  enum Pictures : uint32_t { kFunctionPictures = 16738, kOperatorPictures };
  explicit VFormulaTreeSource(Pictures pictures) : pictures_(pictures) {}

  virtual ErrorCode Build() = 0;
  FLSyntax GetSyntax() const { return syntax_; }
  void MarkOutOfDate() {
    for (Offer& offer : offers_) offer.upToDate = false;
  }
  // A "!" in the insertion text marks the caret's place. Without one it stands behind the text.
  void AddItem(int level, std::string text, std::string insertion = {});
  void AddHeading(int level, uint32_t text);
  void AddName(int level, std::string name);  // The name is inserted as a text of the formula.
  void AddWord(std::string_view name);

 private:
  const Pictures pictures_;
  struct Offer {
    std::deque<VFormulaTreeItem> items;
    std::string words;
    bool upToDate = false;
  };
  const Offer& offer() const { return offers_[syntax_ == FLSyntax::Basic]; }
  Offer& offer() { return offers_[syntax_ == FLSyntax::Basic]; }

  Offer offers_[2];
  FLSyntax syntax_ = FLSyntax::Vantrel;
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
  void SetContext(RDReportDefinition*);  // The report whose alerts and whose printer's fonts are offered.

 private:
  ErrorCode Build() override;
  void AddFunction(int level, std::string name, std::string_view arguments);
  void AddConstants(int32_t formatAttribute, int headingLevel);
  ErrorCode AddFormattingFunctions();
  ErrorCode AddFontNames();
  void AddLanguage();
  ErrorCode AddAlerts();
  void AddUserFunctions();

  FunctionTreeOptions options_;
  RDReportDefinition* report_ = nullptr;
};

class VOperatorTreeSource final : public VFormulaTreeSource {
 public:
  explicit VOperatorTreeSource(bool ofSQL = false);

 private:
  ErrorCode Build() override;
  void AddOperator(std::string text);
  void AddDeclarations(const std::string& text, const std::string& insertion);

  const bool ofSQL_;
};

// The scalar functions of a database server.
class VSQLFunctionTreeSource final : public VFormulaTreeSource {
 public:
  explicit VSQLFunctionTreeSource(DBDatabaseDefinition&);

 private:
  ErrorCode Build() override;
  void AddFunction(const DBScalarFunction&);

  DBDatabaseDefinition& database_;
};

}  // namespace vr
