#include "platform/res/columns.h"

#include <algorithm>

namespace vr {
namespace {

constexpr int kTouching = 2;  // a picture button and what it belongs to
constexpr int kNear = 4;      // a label and its field, two buttons
constexpr int kApart = 7;     // frames
constexpr int kFar = 11;      // where the next label or the next column begins

int gapBetween(Role left, Role right) {
  if (right == Role::PictureButton) return kTouching;
  if (left == Role::Label) return kNear;
  if (left == Role::Column && right == Role::Column) return kFar;
  for (Role role : {left, right})
    if (role == Role::Frame || role == Role::Column) return kApart;
  return right == Role::Label || right == Role::Choice ? kFar : kNear;
}

Role roleAt(const LayoutRow& row, size_t place) {
  return row.places[place][0].role;
}

// The places of the picture buttons that close an entry such as "text edit button". Several buttons in a row
// are no such buttons.
std::vector<size_t> closingButtons(const LayoutRow& row) {
  std::vector<size_t> places;
  for (size_t i = 1; i < row.places.size(); ++i) {
    if (roleAt(row, i) != Role::PictureButton) continue;
    if (roleAt(row, i - 1) == Role::PictureButton) return {};
    places.push_back(i);
  }
  return places;
}

// Rows with columns in common.
class LinedUpRows {
 public:
  void add(const LayoutRow& row, RowColumns& result) { rows_.push_back({row, result}); }

  void settle() {
    findButtonColumns();
    for (auto& [row, result] : rows_) result.spans = spansOf(row);
    for (auto& [row, result] : rows_) result.spans.back().last = columns_.size() - 1;
    for (auto& [row, result] : rows_) keepDistances(row, result.spans);
    // Places over several columns come second, because they need only what the columns lack.
    for (bool stretched : {false, true})
      for (auto& [row, result] : rows_) fit(row, result.spans, stretched);
    for (auto& [row, result] : rows_) result.columns = columns_;
  }

 private:
  // The longest row with closing buttons says in which columns they stand.
  void findButtonColumns() {
    size_t longest = 0;
    for (auto& [row, result] : rows_) {
      std::vector<size_t> buttons = closingButtons(row);
      if (buttons.empty() || row.places.size() <= longest) continue;
      longest = row.places.size();
      buttonColumns_ = std::move(buttons);
    }
  }

  std::vector<ColumnSpan> spansOf(const LayoutRow& row) {
    std::vector<ColumnSpan> spans;
    std::vector<size_t> buttons = closingButtons(row);
    size_t column = 0;
    for (size_t i = 0; i < row.places.size(); ++i, ++column) {
      auto wanted = std::ranges::lower_bound(buttonColumns_, column);
      if (std::ranges::binary_search(buttons, i) && wanted != buttonColumns_.end()) {
        column = *wanted;
        spans.back().last = column - 1;
      }
      spans.push_back({column, column});
    }
    columns_.resize(std::max(columns_.size(), column));
    return spans;
  }

  void keepDistances(const LayoutRow& row, const std::vector<ColumnSpan>& spans) {
    for (size_t i = 1; i < spans.size(); ++i) {
      int& gap = columns_[spans[i].first].gap;
      gap = std::max(gap, row.gap.value_or(gapBetween(roleAt(row, i - 1), roleAt(row, i))));
    }
  }

  void fit(const LayoutRow& row, const std::vector<ColumnSpan>& spans, bool stretched) {
    for (size_t i = 0; i < spans.size(); ++i) {
      auto [first, last] = spans[i];
      if ((last > first) != stretched) continue;
      int others = widthOfColumns(columns_, spans[i]) - columns_[last].width;
      for (auto& part : row.places[i]) {
        int needed = part.found.least.cx + (i ? 0 : row.indent);
        columns_[last].width = std::max(columns_[last].width, needed - others);
        if (part.across == Across::Button)
          columns_[first].button = std::max(columns_[first].button, part.found.least.cx);
        // Of several columns under one place, one that grows is enough.
        if (part.found.growsAcross &&
            std::none_of(&columns_[first], &columns_[last], [](auto& c) { return c.grows; }))
          columns_[last].grows = true;
      }
    }
    makeButtonsAlike();
  }

  // The buttons of a row are equally wide, like those of a column.
  void makeButtonsAlike() {
    int widest = 0;
    for (auto& column : columns_) widest = std::max(widest, column.button);
    for (auto& column : columns_) {
      if (!column.button) continue;
      column.button = widest;
      column.width = std::max(column.width, widest);
    }
  }

  struct Member {
    const LayoutRow& row;
    RowColumns& result;
  };
  std::vector<Member> rows_;
  std::vector<size_t> buttonColumns_;
  std::vector<LayoutColumn> columns_;
};

}  // namespace

int widthOfColumns(const std::vector<LayoutColumn>& columns, ColumnSpan span) {
  int width = -columns[span.first].gap;
  for (size_t i = span.first; i <= span.last; ++i) width += columns[i].gap + columns[i].width;
  return width;
}

int RowColumns::width() const {
  return widthOfColumns(columns, {0, columns.size() - 1});
}
bool RowColumns::grows() const {
  return std::ranges::any_of(columns, &LayoutColumn::grows);
}

std::vector<RowColumns> columnsOf(const LayoutPart& block) {
  std::vector<RowColumns> result(block.rows.size());
  std::vector<LinedUpRows> groups(static_cast<size_t>(LineUp::Count));
  for (size_t i = 0; i < block.rows.size(); ++i) {
    LineUp lineUp = block.rows[i].lineUp;
    (lineUp == LineUp::Alone ? groups.emplace_back() : groups[size_t(lineUp)]).add(block.rows[i], result[i]);
  }
  for (auto& group : groups) group.settle();
  return result;
}

}  // namespace vr
