#include "engine/shading/material_falloff.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/sample_rays.h"
#include "tests/engine/shading/lit_surface.h"

namespace engine {
namespace {

// Turns the eye away from the surface's normal.
void LookAt(LitSurface& surface, double cosine) {
  surface.sample.eye = {float(std::sqrt(1 - cosine * cosine)), 0, -float(cosine)};
}

TEST(MaterialFalloff, TermsChangeTowardsTheEdge) {
  for (const double cosine : {0.0, 0.5, 1.0}) {
    LitSurface surface;
    LookAt(surface, cosine);
    surface.sample.flags = kFeatureAngleFalloff;
    surface.material.specular = surface.material.reflectivity = {1, 1, 1};
    surface.material.termPower[1] = 2;
    surface.material.termWeight[1] = 1;
    surface.material.termPower[2] = 1;
    surface.material.termWeight[2] = 0.5f;
    FinishMaterial(surface.sample);
    EXPECT_NEAR(surface.material.specular.red, (1 - cosine) * (1 - cosine), 1e-6);
    EXPECT_NEAR(surface.material.reflectivity.red, 1 - cosine / 2, 1e-6);
    EXPECT_EQ(surface.material.diffuseFactors.red, 1);
  }
}

TEST(MaterialFalloff, FallingTermsLeaveTheOpacityAlone) {
  LitSurface surface;
  surface.sample.flags = kFeatureAngleFalloff;
  surface.material.termPower[1] = 1;
  surface.material.opacity = 0.5f;
  FinishMaterial(surface.sample);
  SampleTransparency(surface.sample);
  EXPECT_EQ(surface.sample.opacity, 0.5f);
  EXPECT_EQ(surface.sample.transmission.red, 0.5f);
}

TEST(MaterialFalloff, TransparencyFadesToItsValuesAtTheEdge) {
  for (const double cosine : {0.0, 0.5, 1.0}) {
    LitSurface surface;
    LookAt(surface, cosine);
    surface.sample.flags = kFeatureAngleFalloff;
    surface.material.falloffPower = 2;
    surface.material.falloffWeight = 1;
    surface.material.opacity = 0.2f;
    surface.material.edgeOpacity = 1;
    surface.material.transparency = {0.8f, 0, 0};
    surface.material.edgeTransparency = {0, 0.4f, 0};
    FinishMaterial(surface.sample);
    EXPECT_NEAR(surface.material.opacity, 1 - 0.8 * cosine * cosine, 1e-6);
    EXPECT_NEAR(surface.material.transparency.red, 0.8 * cosine * cosine, 1e-6);
    EXPECT_NEAR(surface.material.transparency.green, 0.4 * (1 - cosine * cosine), 1e-6);
  }
}

TEST(MaterialFalloff, PremultipliedOpacityScalesTheColors) {
  LitSurface surface;
  MaterialRec& material = surface.material;
  surface.sample.flags = kFeaturePremultiplied | kFeatureDiffuseFactors;
  surface.AddLight(0, 0, 3);
  material.opacity = 0.25f;
  material.transparency = {1, 0, 0};
  PrepareSampleLighting(surface.sample);
  EXPECT_TRUE(SampleTransparency(surface.sample));
  EXPECT_EQ(surface.sample.opacity, 1);
  EXPECT_EQ(surface.sample.transmission.red, 0.75f);
  EXPECT_EQ(surface.sample.transmission.green, 0);
  EXPECT_EQ(surface.Brightness(), 0.25f);

  // The rest of the opacity is clear, in every channel.
  surface.sample.flags |= kFeatureRestTransparency;
  material.opacity = 0.25f;
  PremultiplyMaterialOpacity(surface.sample);
  EXPECT_EQ(material.transparency.green, 0.75f);
}

// Powers come from scenes, and cosines are rounded.
TEST(MaterialFalloff, StaysFiniteForAllPowers) {
  const uint32_t variants[] = {0, kFeaturePremultiplied, kFeaturePremultiplied | kFeatureRestTransparency};
  for (const uint32_t flags : variants) {
    for (const float power : {-300.0f, -1.0f, -0.01f, 0.01f, 1.0f, 300.0f}) {
      for (const float length : {0.0f, 1e-6f, 0.5f, 1.0f, 1.0001f, 2.0f}) {
        LitSurface surface;
        MaterialRec& material = surface.material;
        surface.sample.flags = flags | kFeatureAngleFalloff | kFeatureSpecular;
        surface.sample.normal.z = -length;
        surface.AddLight(0, 0, 3);
        material.specular = {1, 0, 1};
        material.falloffPower = power;
        material.falloffWeight = 1;
        for (float& termPower : material.termPower) termPower = power;
        for (float& weight : material.termWeight) weight = 1;
        PrepareSampleLighting(surface.sample);
        ApplyTransparencyFalloff(surface.sample);
        SampleTransparency(surface.sample);
        EXPECT_TRUE(material.opacity >= 0 && material.opacity <= 1) << flags << " " << power << " " << length;
        EXPECT_TRUE(surface.sample.transmission.red >= 0 && surface.sample.transmission.red <= 1);
        const Color3 color = surface.Illuminated();
        EXPECT_TRUE(std::isfinite(color.red) && std::isfinite(color.green))
            << flags << " " << power << " " << length;
      }
    }
  }
}

TEST(MaterialFalloff, OneThicknessAbsorbsHalfOfTheLight) {
  for (const uint32_t segments : {1u, 3u}) {
    LitSurface surface;
    surface.material.absorptionThickness = 5;
    surface.sample.transmission = {1, 0.5f, 0};
    surface.group.material.opacity = 0;
    surface.sample.pathCount = segments;
    surface.sample.pathLength = 5 * float(segments);
    ApplyTransparencyFalloff(surface.sample);
    EXPECT_NEAR(surface.sample.transmission.red, 0.5, 1e-6);
    EXPECT_NEAR(surface.sample.transmission.green, 0.25, 1e-6);
    EXPECT_NEAR(surface.material.opacity, 0.5, 1e-6);
  }
}

// Glass in air, against the tables of optics.
TEST(Fresnel, DividesTheLightAtTheSurface) {
  LitSurface surface;
  surface.group.material.refractionIndex = 1.5f;
  surface.material.flags = kMaterialFresnelReflection | kMaterialFresnelTransmission;
  RaytInitInsideLists(surface.sample);
  struct Case {
    double degrees, reflected;
  };
  for (const Case& test : {Case{0, 0.03994}, Case{45, 0.05018}, Case{90, 1}}) {
    LookAt(surface, std::cos(test.degrees * M_PI / 180));
    for (const float side : {1.0f, -1.0f}) {
      surface.sample.normal.z = side;
      surface.material.reflectivity = {0.5f, 0, 0.99f};
      EXPECT_NEAR(FresnelWeight(surface.sample), 1 - test.reflected, 1e-5) << test.degrees;
      EXPECT_NEAR(surface.material.reflectivity.red, std::min(0.5 + test.reflected, 1.0), 1e-5);
      EXPECT_EQ(surface.material.reflectivity.blue, 1);
    }
  }
  RaytToggleInside(surface.sample.insideList, &surface.group);
  EXPECT_EQ(RaytFresnel(surface.sample).reflected, 0);
}

TEST(SampleRays, WithoutRaysASampleOnlyTransmits) {
  LitSurface surface;
  RaytInitInsideLists(surface.sample);
  surface.material.opacity = 0.5f;
  EXPECT_TRUE(RaytTraceSample(surface.sample));
  EXPECT_EQ(surface.sample.transmission.red, 0.5f);
  surface.group.flags = 0;
  EXPECT_FALSE(RaytTraceSample(surface.sample));
  surface.group.flags = kGroupInPass;
  surface.material.opacity = 0;
  EXPECT_FALSE(RaytTraceSample(surface.sample));
  EXPECT_EQ(surface.sample.transmission.red, 1);
}

}  // namespace
}  // namespace engine
