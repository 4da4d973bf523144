#include "DSP/Processors/Region.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>
#include <random>

#include "DSP/Processors/PolygonScan.h"
#include "qBBase/Util/ByteStream.h"
#include "tests/Support/AllocationCounter.h"

namespace {

using DSP::Region;
using SampleRange = value_range<std::uint64_t>;

constexpr float kRate = 48000;

EdgeLoop rectangle(double left, double right, double bottom, double top) {
  return {{left, bottom}, {right, bottom}, {right, top}, {left, top}, {left, bottom}};
}

std::unique_ptr<Region> regionOf(const std::vector<EdgeLoop>& loops, float fadeTime = 5) {
  auto region = std::make_unique<Region>(fadeTime);
  for (const EdgeLoop& loop : loops) {
    region->GetShape().AddPolygon(loop.begin(), loop.end(), loop.rend(), loop.rend());
  }
  return region;
}

std::unique_ptr<Region> ringAndTriangle() {
  auto region =
      regionOf({rectangle(10.25, 99.5, 100, 9000), {{200, 1}, {300, 1}, {250, 0x1.fp-3}, {200, 1}}});
  for (const double inset : {20.0, 40.0}) {
    const EdgeLoop hole = rectangle(10 + inset, 15 + inset, 1000, 2000);
    region->GetShape().AddInnerLoop(0, hole.begin(), hole.end(), hole.rend(), hole.rend());
  }
  return region;
}

TEST(Region, SurvivesWritingAndReading) {
  const std::unique_ptr<Region> region = ringAndTriangle();
  for (const unsigned byteOrder : {0u, 2u}) {
    Util::ByteStream stream(0);
    stream.SetByteOrder(byteOrder);
    EXPECT_TRUE(region->Write(stream));
    EXPECT_EQ(stream.GetData()[4], 0) << "the reserved byte";

    std::vector<std::uint8_t> bytes = stream.GetData();
    bytes[4] = 77;
    Util::ByteStream copy{std::move(bytes)};
    copy.SetByteOrder(byteOrder);
    const std::unique_ptr<Region> read = Region::Read(copy);
    ASSERT_TRUE(read);
    EXPECT_TRUE(copy.AtEnd());
    EXPECT_TRUE(read->IsEqual(*region));
    EXPECT_EQ(read->GetSampleRange(), region->GetSampleRange());
    EXPECT_EQ(read->GetFrequencyRange(), region->GetFrequencyRange());
  }
}

TEST(Region, RefusesDamagedData) {
  Util::ByteStream stream(0);
  ringAndTriangle()->Write(stream);
  const std::vector<std::uint8_t>& bytes = stream.GetData();
  for (std::size_t length = 0; length < bytes.size(); ++length) {
    Util::ByteStream cut(static_cast<unsigned>(length), bytes.data());
    EXPECT_FALSE(Region::Read(cut)) << "cut to " << length;
  }
  // Whatever still reads as a region can be used.
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    for (const std::uint8_t flip : {0x01, 0x80, 0xff}) {
      std::vector<std::uint8_t> damaged = bytes;
      damaged[i] ^= flip;
      Util::ByteStream damagedStream{std::move(damaged)};
      const std::unique_ptr<Region> region = Region::Read(damagedStream);
      if (i < 4) {
        EXPECT_FALSE(region);
      }
      if (!region) continue;
      region->GetSampleRange();
      region->GetLength();
      region->IsFullBand(kRate);
      const float resolution = region->GetFilterbankResolution(kRate);
      EXPECT_TRUE(resolution >= 0.001f && resolution <= 2.0f) << "byte " << i;
    }
  }
  const auto isReadable = [](Region& region) {
    Util::ByteStream out(0);
    region.Write(out);
    out.SetPosition(0);
    return Region::Read(out) != nullptr;
  };
  const auto damagedRegion = ringAndTriangle();
  damagedRegion->GetShape().polygons[0].innerLoops.back() = 4;
  EXPECT_FALSE(isReadable(*damagedRegion)) << "a hole without an outline";
  damagedRegion->GetShape().polygons[0].innerLoops.back() = -1;
  EXPECT_FALSE(isReadable(*damagedRegion));
  damagedRegion->GetShape().polygons[0].innerLoops.back() = 3;
  EXPECT_TRUE(isReadable(*damagedRegion));
  damagedRegion->GetShape().loops[2][1].x = std::numeric_limits<double>::infinity();
  EXPECT_FALSE(isReadable(*damagedRegion));
}

/// Asks everything that looks at the shape.
void use(const Region& region) {
  const PolygonBag& shape = region.GetShape();
  region.IsFullBandRectangle(kRate);
  region.IsFullBand(kRate);
  std::vector<SpanLine> columns(3), rows(3);
  for (int i = 0; i < 3; ++i) {
    columns[i].position = 20 + 100 * i;
    rows[i].position = 9000 - 3000 * i;
  }
  shape.ScanColumnsOnce(columns);
  shape.ScanRows(rows);
  std::vector<value_range<double>> extents;
  shape.GetXExtents(extents);
  shape.FindPolygonAt(50, 500);
}

TEST(Region, ReadsDamagedDataAsNothingOrAsASoundRegion) {
  Util::ByteStream stream(0);
  ringAndTriangle()->Write(stream);
  const std::vector<std::uint8_t>& original = stream.GetData();
  std::mt19937 random(1);
  const auto below = [&](std::size_t count) { return random() % count; };
  int sound = 0, refused = 0;
  for (int i = 0; i < 20000; ++i) {
    std::vector<std::uint8_t> bytes = original;
    if (i % 2 == 0) {
      // Counts, indexes and halves of coordinates lie at odd places, behind the reserved byte.
      const std::uint32_t values[] = {0, 1, 4, 0x7fffffff, 0x80000000, 0xffffffff, std::uint32_t(random())};
      std::memcpy(&bytes[9 + 4 * below((bytes.size() - 9) / 4)], &values[below(std::size(values))], 4);
    } else {
      for (std::size_t n = 1 + below(6); n > 0; --n) bytes[5 + below(bytes.size() - 5)] = random();
    }
    if (i % 8 == 7) bytes.resize(below(2 * bytes.size()));

    const AllocationCounter allocations;
    Util::ByteStream damaged{std::move(bytes)};
    const std::unique_ptr<Region> region = Region::Read(damaged);
    ASSERT_LT(allocations.Bytes(), 1u << 20) << "a count in the data was believed";
    if (!region) {
      ++refused;
      continue;
    }
    ++sound;
    use(*region);
    Util::ByteStream copy(0);
    region->Write(copy);
    copy.SetPosition(0);
    const std::unique_ptr<Region> again = Region::Read(copy);
    ASSERT_TRUE(again && again->IsEqual(*region));
  }
  EXPECT_GT(sound, 1000);
  EXPECT_GT(refused, 1000);
}

TEST(Region, MeasuresItsSpan) {
  const auto region = regionOf({rectangle(10.2, 99.5, 20, 30)});
  EXPECT_EQ(region->GetSampleRange(), (SampleRange{10, 100}));
  EXPECT_EQ(region->GetLength(), 89u);
  EXPECT_EQ(region->GetFrequencyRange(), (value_range<float>{20, 30}));
  EXPECT_EQ(regionOf({rectangle(-3.7, 5, 0, 1)})->GetSampleRange(), (SampleRange{0, 5}));
  EXPECT_EQ(regionOf({rectangle(-9, -5, 0, 1)})->GetSampleRange(), (SampleRange{1, 0}));
  EXPECT_EQ(regionOf({rectangle(0, 0x1p63, 0, 1)})->GetSampleRange(), (SampleRange{0, 1ull << 63}));
  EXPECT_EQ(regionOf({rectangle(0, 1e30, 0, 1)})->GetLength(), ~0ull);

  region->Offset(-5, 100);
  EXPECT_EQ(region->GetSampleRange(), (SampleRange{5, 95}));
  EXPECT_EQ(region->GetFrequencyRange(), (value_range<float>{120, 130}));
  EXPECT_EQ(region->GetShape().loops[0][2].y, 130);

  Region empty(5);
  empty.Offset(100, 0);
  SampleRange samples;
  value_range<float> frequencies;
  empty.GetBounds(samples, frequencies);
  EXPECT_EQ(samples, (SampleRange{1, 0}));
  EXPECT_EQ(frequencies, (value_range<float>{1, 0}));
  EXPECT_EQ(empty.GetLength(), 0u);
  EXPECT_FALSE(empty.HasPolygons());
}

TEST(Region, RecognisesPureSelectionsOfTime) {
  struct Case {
    std::vector<EdgeLoop> loops;
    bool isSingle, isFullBandRectangle, isFullBand;
  };
  const Case cases[] = {
      {{}, false, false, true},
      {{rectangle(0, 9, 0, 24000)}, true, true, true},
      {{rectangle(0, 9, -10, 25000)}, true, true, false},
      {{rectangle(0, 9, 0, 23999)}, true, false, false},
      {{rectangle(0, 9, 0, 24000), rectangle(20, 29, 0, 24000)}, false, false, true},
      {{{{0, 0}, {9, 0}, {5, 24000}, {0, 0}}}, false, false, false},
  };
  for (const Case& c : cases) {
    const auto region = regionOf(c.loops);
    EXPECT_EQ(region->IsSingleRectangle(), c.isSingle) << &c - cases;
    EXPECT_EQ(region->IsFullBandRectangle(kRate), c.isFullBandRectangle) << &c - cases;
    EXPECT_EQ(region->IsFullBand(kRate), c.isFullBand) << &c - cases;
  }
}

TEST(Region, ComparesShapeAndFade) {
  const auto region = ringAndTriangle();
  const std::unique_ptr<Region> copy = region->Clone();
  EXPECT_TRUE(copy->IsEqual(*region));
  EXPECT_EQ(copy->GetSampleRange(), region->GetSampleRange());
  copy->SetFadeTime(5.0001f);
  EXPECT_FALSE(copy->IsEqual(*region));
  copy->SetFadeTime(5);
  copy->Offset(1, 0);
  EXPECT_FALSE(copy->IsEqual(*region));
}

TEST(Region, SuitsTheFilterBankToItsShape) {
  const auto resolution = [](const std::vector<EdgeLoop>& loops) {
    return regionOf(loops)->GetFilterbankResolution(kRate);
  };
  EXPECT_FLOAT_EQ(resolution({}), 0.05f);
  // 40 * 4800 samples / (100 Hz * 48000 Hz)
  EXPECT_FLOAT_EQ(resolution({rectangle(0, 4800, 0, 100), rectangle(0, 9600, 0, 300)}), 0.04f);
  EXPECT_FLOAT_EQ(resolution({rectangle(3, 3, 0, 100)}), 0.001f);
  EXPECT_FLOAT_EQ(resolution({rectangle(0, 100, 7, 7)}), 2.0f);
  EXPECT_FLOAT_EQ(resolution({rectangle(3, 3, 7, 7)}), 0.001f);
}

TEST(Region, PrintsItsOutlines) {
  const auto region = regionOf({{{0, 0}, {1, 0.5}, {0, 0}}});
  region->GetShape().AddInnerLoop(0, region->GetShape().loops[0].begin(),
                                  region->GetShape().loops[0].begin() + 1, EdgeLoop::reverse_iterator(),
                                  EdgeLoop::reverse_iterator());
  testing::internal::CaptureStdout();
  region->Dump();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "PolyRegion: \tPoly 0 edgeloops: 0,1\n"
            "\t edge loop 0 vertices: 0x0p+0,0x0p+0 0x1p+0,0x1p-1 0x0p+0,0x0p+0\n"
            "\t edge loop 1 vertices: 0x0p+0,0x0p+0\n");
}

}  // namespace
