/*
 * Checks how logical units become device units and return, by arithmetic alone. Single values are
 * rounded one by one, while arrays of widths can be rounded by their running edges so that errors
 * do not add up. Rotation is a separate type, set with a frame and an angle and then asked in both
 * directions.
 */
#include "framework/draw/scale.h"

#include <array>

using namespace vr;

TEST_CASE("Coordinates are scaled to the nearest device unit, and back") {
  QMScaler screen;
  // The origin is added to coordinates but not to widths: X 0 gives (0 + 1440) * 96 / 1440 = 96,
  // while width 8 gives 0.53, so 1.
  screen.SetRatiosAndOrigin(96, 1440, 48, 1440, {1440, -1440});
  struct {
    int32_t got, expected;
  } cases[] = {
      {screen.ToDeviceWidth(1440), 96},
      {screen.ToDeviceWidth(7), 0},
      {screen.ToDeviceWidth(8), 1},
      {screen.ToDeviceHeight(-15), -1},  // halves go away from 0
      {screen.ToDeviceX(0), 96},
      {screen.ToDeviceY(0), -48},
      {screen.ToDeviceX(kNoCoordinate), kNoCoordinate},
      {screen.ToDeviceHeight(kNoCoordinate), kNoCoordinate},
      {screen.FromDeviceWidth(96), 1440},
      {screen.FromDeviceX(96), 0},
      {screen.FromDeviceY(0), 1440},
      {screen.FromDeviceX(INT32_MIN), -1},  // it does not fit
  };
  for (auto& c : cases) CHECK(c.got == c.expected);

  screen.SetRatios(192, 1440, 192, 1440);  // the origin zooms too
  CHECK(screen.ToDeviceX(0) == 192);
  CHECK(screen.ToDeviceY(0) == -192);
}

TEST_CASE("Widths that lie end to end add up to their scaled sum") {
  using Three = std::array<int32_t, 3>;
  QMScaler screen;
  screen.SetRatios(96, 1440, 144, 1440);
  Three widths = {10, 10, 10}, scaled;
  screen.ToDeviceXArray(widths, scaled.data());
  CHECK(scaled == Three{1, 1, 1});
  screen.ToDeviceXArray(widths, scaled.data(), true);
  // Ten units are 0.67 of a pixel, so the edges 0, 10, 20, 30 round to 0, 1, 1, 2. Starting at 10
  // they are 1, 1, 2, 3.
  CHECK(scaled == Three{1, 0, 1});
  screen.ToDeviceXArray(widths, scaled.data(), true, 10);
  CHECK(scaled == Three{0, 1, 1});
  screen.FromDeviceYArray(scaled, scaled.data());
  CHECK(scaled == Three{0, 10, 10});
}

TEST_CASE("A frame is turned by a quarter, and back") {
  const Rect frame = {10, 20, 110, 70}, part = {10, 20, 40, 30};
  struct {
    uint16_t angle;
    Point corner;
    Rect turned;
  } cases[] = {
      {90, {-40, 120}, {-40, 90, -30, 120}}, {270, {60, -80}, {50, -80, 60, -50}}, {0, {10, 20}, {}}};
  for (auto& c : cases) {
    CAPTURE(c.angle);
    QMRotation rotation;
    rotation.Set(frame, c.angle);
    CHECK(rotation.RotatePoint(part.topLeft()) == c.corner);
    CHECK(rotation.UnrotatePoint(c.corner) == part.topLeft());
    // At angle 0 points pass unchanged, but rectangles come back empty.
    CHECK(rotation.RotateRect(part) == c.turned);
    CHECK(rotation.UnrotateRect(c.turned) == (c.angle ? part : Rect{}));
  }
}
