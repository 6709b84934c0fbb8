#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "pellix/host/curves/shader_curves.h"
#include "tests/engine/pictures/picture_of.h"

// Surfaces with shaders, from their library to the pixel.
namespace {

class ShadersOn : public PictureOf {
 protected:
  static constexpr double kDistance = 5;

  ShadersOn() { frame.settings.quality = kSmooth | kTransparency; }

  Group& AddSquare(double distance, Color color, const Surface& surface = {.specular = {}}) {
    Add(Square(distance, distance, color), surface);  // it fills the view
    return frame.groups.back();
  }

  static double PlaceOf(int pixel, double distance = kDistance) {
    return (pixel - kSize / 2) * distance / kSize;
  }

  void ExpectSame(const Picture& a, const Picture& b, int tolerance = 1) {
    ASSERT_EQ(a.pixels.size(), b.pixels.size());
    for (size_t i = 0; i < a.pixels.size(); ++i) {
      ASSERT_NEAR(a.pixels[i].red, b.pixels[i].red, tolerance) << i;
      ASSERT_NEAR(a.pixels[i].green, b.pixels[i].green, tolerance) << i;
      ASSERT_NEAR(a.pixels[i].blue, b.pixels[i].blue, tolerance) << i;
    }
  }
};

TEST_F(ShadersOn, ASquareShowItsCoordinates) {
  const Placement corner = TurnedAboutY(0.3) * At({-kDistance, -kDistance, 2});
  AddSquare(kDistance, kWhite).shaders = {ShaderOf("COLR", corner)};
  const Picture picture = Render();
  const Placement toShader = Inverse(corner);
  for (int row = 0; row < kSize; ++row) {
    for (int column = 0; column < kSize; ++column) {
      const Vector at = toShader.Apply({PlaceOf(column), PlaceOf(row), kDistance});
      const ColorARGB& color = picture.At(column, row);
      EXPECT_NEAR(color.red, 255 * (at.x - std::floor(at.x)), 1) << column << ", " << row;
      EXPECT_NEAR(color.green, 255 * (at.y - std::floor(at.y)), 1) << column << ", " << row;
      EXPECT_NEAR(color.blue, 255 * (at.z - std::floor(at.z)), 1) << column << ", " << row;
    }
  }
}

// The engine has the gradient read by the host, whom the shader then asks for its colours.
TEST_F(ShadersOn, ASquareShowTheirGradient) {
  static int readCount, freedCount;
  readCount = freedCount = 0;
  ByteWriter gradient;
  gradient.Add(FourCC("GRAD"), 1, 1.0f, 1.0f, 24, 0, 0, 0, 0, 0, 0, 0, 0, 2);
  gradient.Add(0.0f, 1.0f, 1.0f, 0.0f, 0.0f, 0);
  gradient.Add(1.0f, 1.0f, 0.0f, 1.0f, 0.0f, 0);
  Shader shader = ShaderOf("RAMP....", At({-kDistance / 2, 0, 0}));
  shader.objects = {{4, Shader::Object::gradient, gradient.Content()}};
  AddSquare(kDistance, {0, 0, 255}).shaders = {shader};

  const EngineRun run = Run(Pictures::png, [](InterfaceRec& record) {
    record.readCurve = [](uint32_t kind, const uint8_t* data, uint32_t size) noexcept {
      ++readCount;
      return ReadShaderCurve(kind, data, size);
    };
    record.freeCurve = [](uint32_t kind, uint32_t handle) noexcept {
      ++freedCount;
      FreeShaderCurve(kind, handle);
    };
  });
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_EQ(readCount, 1);
  EXPECT_EQ(freedCount, 1);
  const Picture picture = ReadPng(folder / "out");
  for (int column = 0; column < kSize; ++column) {
    const double x = std::clamp(PlaceOf(column) + kDistance / 2, 0.0, 1.0);
    const double green = (3 - 2 * x) * x * x;  // with two keys their weights add up to 1
    const ColorARGB& color = picture.At(column, kSize / 2);
    EXPECT_NEAR(color.red, 255 * (1 - green), 1) << column;
    EXPECT_NEAR(color.green, 255 * green, 1) << column;
    EXPECT_EQ(color.blue, 0) << column;
  }

  EXPECT_EQ(Run(Pictures::png, [](InterfaceRec& record) { record.readCurve = nullptr; }).error, "SCAL 7");
}

// Waves in the object, and then in texture coordinates that lie aslant on it. The light tells their
// direction.
TEST_F(ShadersOn, ASquareTiltIt) {
  const Vector along = {0.6, 0.8, 0}, across = {-0.8, 0.6, 0};
  const Vector light = Unit({0.5, 0.2, 1});
  frame.lights = {{.placement = Facing({}, light)}};
  Mesh square = Square(kDistance, kDistance, kWhite);
  for (const Vector& at : square.vertices) square.textures.push_back({Dot(at, along), Dot(at, across), 0});
  for (const bool onTexture : {false, true}) {
    SCOPED_TRACE(onTexture ? "on the texture" : "in the object");
    frame.groups.clear();
    Add(square, Surface{.specular = {}});
    frame.groups.back().info |= kVertexTextures;
    frame.groups.back().shaders = {onTexture ? ShaderOf("BUMP") : ShaderOf("BUMP", At({}))};
    const Vector axis = onTexture ? along : Vector{1, 0, 0};
    const Picture picture = Render();
    for (int row = 0; row < kSize; row += 4) {
      for (int column = 0; column < kSize; column += 4) {
        const Vector at = {PlaceOf(column), PlaceOf(row), 0};
        const Vector normal = Unit(Vector{0, 0, -1} - std::cos(Dot(at, axis)) * axis);
        const double grey = std::max(-255 * Dot(normal, light), 0.0);
        EXPECT_NEAR(picture.At(column, row).red, grey, 1) << column << ", " << row;
      }
    }
  }
}

TEST_F(ShadersOn, ASquareFindTheLightThatLightsIt) {
  constexpr Color kSurface{200, 150, 60};
  frame.settings.quality = kRayTraced;
  frame.ambient = {30, 0, 60};
  frame.lights = {{.kind = Light::point, .placement = At({1, 0, 0}), .rayShadows = RayShadows{}},
                  {.placement = Facing({}, {1, 1, 1})}};
  Add(Square(0.5, 2, kWhite), Surface{.specular = {}});
  AddSquare(kDistance, kSurface);
  const Picture lit = Render();
  frame.groups.back().shaders = {ShaderOf("LITE")};
  ExpectSame(Render(), lit);
}

// A shader that does what the lights do leaves no trace, however small its box is.
TEST_F(ShadersOn, ASquareLightOnlyTheirBox) {
  frame.ambient = {30, 0, 60};
  frame.lights = {{.placement = Facing({}, {1, 1, 1})}};
  AddSquare(kDistance, {200, 150, 60});
  const Picture lit = Render();
  for (const double box : {0.1, 1.0, 3.0}) {
    Shader shader = ShaderOf("LITE");
    shader.box = {box, box, 0};
    frame.groups.back().shaders = {shader};
    ExpectSame(Render(), lit, 2);
  }
}

TEST_F(ShadersOn, ASquareMirrorWhatRaysMeet) {
  frame.settings.quality = kRayTraced;
  frame.lights = {{.kind = Light::point, .placement = At({0, 1, 0})}};
  Add(Square(3, -3, {250, 120, 10}, 0.4), Surface());
  AddSquare(kDistance, {}, {.specular = {}, .reflectivity = kWhite, .tracesReflections = true});
  const Picture mirrored = Render();
  frame.groups.back().surface = Surface{.specular = {}};
  frame.groups.back().shaders = {ShaderOf("TRAC")};
  ExpectSame(Render(), mirrored);
}

// Rays need the vertices elsewhere than a picture without them.
TEST_F(ShadersOn, ASquareMarkItsCorners) {
  constexpr double kNear = 1, kSide = 0.5, kRadius = 0.1;
  Add(Square(kSide, kNear, kWhite), Surface{.specular = {}});
  frame.groups.back().shaders = {ShaderOf("DOTS")};
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    frame.settings.quality = level;
    const Picture picture = Render();
    int count = 0;
    for (int row = 9; row < 24; ++row) {
      for (int column = 9; column < 24; ++column) {
        const double x = std::fabs(PlaceOf(column, kNear)), y = std::fabs(PlaceOf(row, kNear));
        const bool isMarked = std::hypot(x - kSide / 2, y - kSide / 2) < kRadius;
        EXPECT_EQ(picture.At(column, row).red, isMarked ? 0 : 255) << column << ", " << row;
        count += isMarked;
      }
    }
    EXPECT_GT(count, 12);
  }
}

}  // namespace
