// The texts of res/strings/cubes.res, which only these plugins use.
#pragma once
#include <cstdint>

namespace vr::cubeText {

enum : uint32_t {
  caption = 50624,
  faultAt = 50625,
  noDefinition = 50626,
  badWord = 50627,
  missingWord = 50628,
  openQuote = 50629,
  misplaced = 50630,
  nameTwice = 50631,
  incomplete = 50632,
  keyTwice = 50633,
  noCube = 50634,
  tooLarge = 50635,
  measures = 50636,
  noValue = 50637,
  typeName = 50638,
  fileFilter = 50639,
  noMember = 50640,
  memberNotRead = 50641,
};

}  // namespace vr::cubeText
