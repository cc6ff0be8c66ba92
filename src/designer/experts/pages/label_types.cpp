/*
 * Reads the list of label types from a text file and turns each usable line into margins and a
 * label layout. A line is consumed from the front: first the two quoted names, then eight numbers,
 * which are converted from points to twips. Loading finds the file beside the module and leaves
 * the parsing to a function that needs only the text.
 */
#include "designer/experts/pages/label_types.h"

#include <array>
#include <charconv>
#include <optional>

#include "designer/experts/pages/text_file.h"
#include "framework/app/message.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/system/library.h"
#include "report/bands/design_limits.h"
#include "text_ids.h"

namespace vr {
namespace label_types {

constexpr size_t kLongestName = 79, kLongestNumbers = 639;  // characters

using Lengths = std::array<int32_t, 8>;  // twips, in the order of the file

// Takes the text between the next two quotes off the front of the line.
std::optional<std::string_view> takeQuoted(std::string_view& line) {
  // If there is no quote, find() returns npos, and adding 1 wraps it to 0. So 0 means that none
  // was found. For "4 x 2 in" at the front, start is 1 and end is 9, and ten characters are
  // removed.
  const size_t start = line.find('"') + 1;
  const size_t end = start ? line.find('"', start) : line.npos;
  if (end == line.npos) return {};
  const std::string_view quoted = line.substr(start, end - start);
  line.remove_prefix(end + 1);
  return quoted;
}

std::optional<Lengths> readLengths(std::string_view numbers) {
  Lengths lengths;
  for (int32_t& length : lengths) {
    // Without any further number find_first_not_of() gives npos, and min() then removes the whole
    // rest. from_chars fails on the empty text, so a line with too few numbers is refused.
    numbers.remove_prefix(std::min(numbers.find_first_not_of(" \t\r\v\f"), numbers.size()));
    double points = 0;
    const auto [end, failure] = std::from_chars(numbers.data(), numbers.data() + numbers.size(), points);
    const double twips = points * kTwipsPerPoint;
    // Written as a negated range so that NaN, which from_chars accepts, is refused as well. At 20
    // twips to the point, 11.25 points become 225 twips.
    if (failure != std::errc{} || !(twips >= 0 && twips <= kLongestDesignLength)) return {};
    length = int32_t(twips);
    numbers.remove_prefix(size_t(end - numbers.data()));
  }
  return lengths;
}

}  // namespace label_types

std::string GetLabelDisplayName(const SectionLayoutRecord& label) {
  return label.labelText.empty() ? label.labelName : label.labelName + " (" + label.labelText + ")";
}

std::vector<MailingLabelType> ReadMailingLabelTypes(std::string_view file) {
  using namespace label_types;
  std::vector<MailingLabelType> types;
  while (!file.empty()) {
    const size_t end = std::min(file.find('\n'), file.size());
    std::string_view line = file.substr(0, end);
    // The last line may lack its newline. min() then keeps the removal within the text.
    file.remove_prefix(std::min(end + 1, file.size()));
    if (!line.starts_with('"')) continue;

    // The order matters: each call shortens line, so the second finds the second name, and
    // afterwards line holds only the numbers.
    const auto name = takeQuoted(line), text = takeQuoted(line);
    if (!name || !text) break;
    if (characterCount(*name) > kLongestName || characterCount(*text) > kLongestName ||
        characterCount(line) > kLongestNumbers)
      continue;
    const auto lengths = readLengths(line);
    if (!lengths) break;
    // The names follow the order of the file, which differs from the order of the fields in
    // PageMargins.
    const auto [top, left, bottom, right, width, height, horizontalGap, verticalGap] = *lengths;
    types.push_back({{.left = left, .right = right, .top = top, .bottom = bottom},
                     {.labelName = std::string(*name),
                      .labelText = std::string(*text),
                      .width = width,
                      .height = height,
                      .horizontalGap = horizontalGap,
                      .verticalGap = verticalGap}});
  }
  return types;
}

std::vector<MailingLabelType> LoadMailingLabelTypes() {
  std::string file;
  const std::string path = moduleFolder() + "/" + resourceText(textId::labelListFile);
  // ReadTextFile answers with an error, so a true value means failure and yields an empty list.
  return ReadTextFile(path, file) ? std::vector<MailingLabelType>() : ReadMailingLabelTypes(file);
}

}  // namespace vr
