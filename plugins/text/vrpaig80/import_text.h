// What the readers of RTF and HTML share: the paragraphs found so far, and styles that nested parts inherit.
#pragma once
#include <utility>

#include "plugins/text/vrpaig80/import.h"

namespace vr::textEngine {

// Copies share one value until one of them is changed.
template <class Value, class Shared>
class InheritedStyle {
 public:
  explicit InheritedStyle(Value value) : state_(std::make_shared<State>(State{std::move(value), nullptr})) {}
  const Value& operator*() const { return state_->value; }
  const Value* operator->() const { return &state_->value; }
  Value& change() {
    if (state_.use_count() > 1) state_ = std::make_shared<State>(State{state_->value, nullptr});
    state_->shared = nullptr;
    return state_->value;
  }
  const Shared& shared() const {
    if (!state_->shared) state_->shared = sharedStyle(state_->value);
    return state_->shared;
  }

 private:
  struct State {
    Value value;
    Shared shared;  // null until it is asked for
  };
  std::shared_ptr<State> state_;
};
using InheritedLook = InheritedStyle<CharacterStyle, StyleRef>;
using InheritedFormat = InheritedStyle<ParagraphStyle, ParagraphStyleRef>;

class ImportedText {
 public:
  // A paragraph has the format of its first text, unless setFormat gives it another.
  void append(std::string_view text, const InheritedLook&, const InheritedFormat&);
  void setFormat(const InheritedLook&, const InheritedFormat&);
  // The paragraph must have a format.
  void endParagraph() { piece_.paragraphs.push_back(std::exchange(open_, {})); }
  bool isAtStart() const { return open_.runs.empty(); }  // of a paragraph
  void dropLastByte();                                   // The byte is a blank.
  Piece finish(const InheritedLook&, const InheritedFormat&);

 private:
  Piece piece_;
  Paragraph open_;
};

// Fits what a style can hold: 63 characters of a face's name, and 1 to 1638 points.
std::string importedFace(std::string_view);
int32_t importedHalfPoints(double);
int32_t importedLength(double twips);  // at most 22 inches, to both sides

}  // namespace vr::textEngine
