/*
 * Tests the offline run of an element over a time and frequency region of a source. The source is
 * held in memory and can be told to fail or cancel; the element multiplies by its level and then
 * delays, so the run has to make up for the delay. A level of 1 must leave the audio as it was,
 * and 0 removes just what the region covers. Results are compared with a freshly made source, as
 * the same tones always come out alike.
 */
#include "DSP/Elements/OfflineRegion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "DSP/Processors/DelayLine.h"
#include "DSP/Processors/Region.h"
#include "tests/DSP/Elements/TestHost.h"

namespace {

constexpr int kRate = 44100;
constexpr double kTones[] = {300, 1500, 6000};
// The three tones together stay within 0.75.
constexpr float kToneLevel = 0.25f;

/// Two channels of three steady tones, the second one inverted.
class MemorySource : public DSP::OfflineSource {
 public:
  explicit MemorySource(std::size_t length) : audio(2, std::vector<float>(length)) {
    for (std::size_t i = 0; i < length; ++i) {
      for (const double tone : kTones) {
        audio[0][i] += kToneLevel * float(std::sin(2 * std::numbers::pi * tone * double(i) / kRate));
      }
      audio[1][i] = -audio[0][i];
    }
  }

  std::uint64_t GetLength() const override { return audio[0].size(); }
  void GetSelection(std::uint64_t& start, std::uint64_t& end) const override {
    start = 0;
    end = selectionEnd;
  }
  std::shared_ptr<DSP::Region> GetRegion() const override { return region; }
  void SetSourceSettings(std::uint32_t setting, bool flag) override { settings = {setting, flag}; }
  bool Read(std::uint64_t first, std::uint32_t frames, float** channels) override {
    // Starting from -1 the counter never meets zero, so reads go on without limit. With n set, n
    // reads succeed and the next one fails.
    if (readsLeft-- == 0 || first + frames > GetLength()) return false;
    for (int c : {0, 1}) std::copy_n(audio[c].begin() + long(first), frames, channels[c]);
    return true;
  }
  bool Write(std::uint64_t first, std::uint32_t frames, float** channels) override {
    if (first + frames > GetLength()) return false;
    for (int c : {0, 1}) std::copy_n(channels[c], frames, audio[c].begin() + long(first));
    // The samples are stored even when failure is reported, so a failed write still changes the
    // audio.
    return !failsToWrite;
  }
  // Counts the progress reports: with cancelAfter at 0, the first report already cancels.
  bool IsCancelled() const override { return progress.size() > cancelAfter; }
  void SetProgress(float value) override { progress.push_back(value); }
  void SetStatus(const char* text) override { status.emplace_back(text); }

  /// Level of a tone in the 2048 frames around `centre`.
  double Level(double tone, std::size_t centre) const {
    std::complex<double> sum = 0;
    double weights = 0;
    for (std::size_t i = 0; i < 2048; ++i) {
      const double weight = 1 - std::cos(2 * std::numbers::pi * (double(i) + 0.5) / 2048);
      const std::size_t frame = centre - 1024 + i;
      sum += weight * audio[0][frame] * std::polar(1.0, 2 * std::numbers::pi * tone * double(frame) / kRate);
      weights += weight;
    }
    return 2 * std::abs(sum) / weights;
  }

  std::vector<std::vector<float>> audio;
  std::shared_ptr<DSP::Region> region;
  std::uint64_t selectionEnd = 1;
  int readsLeft = -1;
  bool failsToWrite = false;
  std::size_t cancelAfter = 1000000;
  std::pair<std::uint32_t, bool> settings;
  std::vector<float> progress;
  std::vector<std::string> status;
};

/// Multiplies by its level, and is late by a number that divides nothing else here.
class LateElement : public TestElement {
 public:
  static constexpr std::uint32_t kDelay = 317;

  explicit LateElement(DSP::ElementHost* host) : TestElement(host, "Late") {
    for (auto& line : m_lines) line.SetDelaySamples(kDelay);
  }
  std::uint32_t ComputeSystemDelay(DSP::ElementThreadID) const override { return kDelay; }
  bool ProducesOutput() const override { return producesOutput; }
  // Sees the blocks as the offline run passes them in; ProcessStage below sees the pieces they
  // become.
  void Process(std::uint32_t frames, float** channels) override {
    longestBlock = std::max(longestBlock, frames);
    TestElement::Process(frames, channels);
  }
  std::uint32_t WantsFullBlocks() const override { return wantsFullBlocks; }
  void ProcessStage(std::uint32_t frames, float** channels) override {
    Place& place = places.emplace_back(Place{frames, 0, {}, {}});
    DSP::HostInfo info;
    GetHostInfo(info);
    place.position = info.samplePosition.value_or(0);
    GetPieceStreamBounds(place.streamStart, place.streamEnd);
    TestElement::ProcessStage(frames, channels);
    // The delay comes after the level, so the output for a frame appears 317 frames later.
    for (int c : {0, 1}) m_lines[c].Process(frames, channels[c]);
  }

  /// What the element is told of where a block lies.
  struct Place {
    std::uint32_t frames;
    std::uint64_t position;
    checked_value<std::uint32_t> streamStart, streamEnd;
  };

  bool producesOutput = true;
  std::uint32_t wantsFullBlocks = 0;
  std::uint32_t longestBlock = 0;
  std::vector<Place> places;

 private:
  DSP::DelayLine m_lines[2] = {{kRate, 100}, {kRate, 100}};
};

EdgeLoop rectangle(double left, double bottom, double right, double top) {
  // The first corner is repeated at the end to close the loop.
  return {{left, bottom}, {right, bottom}, {right, top}, {left, top}, {left, bottom}};
}

std::shared_ptr<DSP::Region> makeRegion(float fadeMs, const std::vector<EdgeLoop>& shapes) {
  auto region = std::make_shared<DSP::Region>(fadeMs);
  for (const EdgeLoop& shape : shapes) {
    // The second range is empty, so all points come from the first.
    region->GetShape().AddPolygon(shape.begin(), shape.end(), shape.rend(), shape.rend());
  }
  return region;
}

class OfflineRegionTest : public testing::Test {
 protected:
  bool run(float level) {
    m_element.SetParamValueByID(DSP::kUIThread, "Level", level);
    return m_element.RunOffline(m_source);
  }

  /// All frames but those from `first` up to `last` are exactly as they were.
  void expectUntouchedOutside(std::size_t first, std::size_t last) const {
    const MemorySource original(m_source.GetLength());
    for (int c : {0, 1}) {
      for (std::size_t i = 0; i < m_source.GetLength(); ++i) {
        if (i >= first && i < last) continue;
        ASSERT_EQ(m_source.audio[c][i], original.audio[c][i]) << "channel " << c << ", frame " << i;
      }
    }
  }

  // The host's block length, which longestBlock is checked against.
  TestHost m_host{1024};
  LateElement m_element{&m_host};
  MemorySource m_source{100000};
};

TEST_F(OfflineRegionTest, TransparentElementChangesNothing) {
  const std::vector<EdgeLoop> shapes[] = {
      {rectangle(30000, 0, 50000, kRate)},
      {rectangle(30000, 1000, 50000, 2000)},
      {{{30000, 500}, {50000, 500}, {40000, 9000}, {30000, 500}}},
      // Far beyond the source and its spectrum.
      {rectangle(30000, 1e5, 1e300, 2e5)},
      {{{-1e300, 0}, {1e300, 0}, {0, 1e300}, {-1e300, 0}}},
  };
  const MemorySource original(m_source.GetLength());
  for (const auto& shape : shapes) {
    m_source.region = makeRegion(10, shape);
    // The source is not renewed between shapes, so each run works on the last one's result and the
    // tolerance covers the sum of their errors.
    ASSERT_TRUE(run(1));
    for (int c : {0, 1}) {
      for (std::size_t i = 0; i < m_source.GetLength(); ++i) {
        ASSERT_NEAR(m_source.audio[c][i], original.audio[c][i], 2e-5) << "channel " << c << ", frame " << i;
      }
    }
  }
}

TEST_F(OfflineRegionTest, SilencesAStretchOfTime) {
  m_source.region = makeRegion(10, {rectangle(30000, 0, 50000, kRate)});
  ASSERT_TRUE(run(0));
  // 10 ms are 441 frames, half of them on either side of the edge.
  expectUntouchedOutside(30000 - 220, 50001 + 220);
  for (std::size_t i = 30000 + 221; i < 50001 - 221; ++i) ASSERT_EQ(m_source.audio[0][i], 0) << i;
  EXPECT_NE(m_source.audio[0][30010], 0);
  const MemorySource original(m_source.GetLength());
  for (int i = 0; i < 441; ++i) {
    // At i = 220 the share is exactly one half, which falls on frame 30000 on the way out and on
    // frame 50000 on the way back in.
    const double share = 0.5 + 0.5 * std::cos(std::numbers::pi * (i + 0.5) / 441);
    const std::size_t out = 30000 - 220 + i, in = 50001 + 220 - 1 - i;
    ASSERT_NEAR(m_source.audio[0][out], original.audio[0][out] * share, 1e-6) << i;
    ASSERT_NEAR(m_source.audio[0][in], original.audio[0][in] * share, 1e-6) << i;
  }
  EXPECT_EQ(m_source.settings, (std::pair<std::uint32_t, bool>{32, true}));
  // A full-height stretch needs no crossover, so only the element's run is announced.
  EXPECT_EQ(m_source.status, std::vector<std::string>{"Running Late"});
  EXPECT_EQ(m_source.progress.front(), 0);
  EXPECT_EQ(m_source.progress.back(), 1);
  EXPECT_TRUE(std::is_sorted(m_source.progress.begin(), m_source.progress.end()));
}

TEST_F(OfflineRegionTest, FadesKeepTheirPlaceNearTheEndsOfTheSource) {
  m_source.region = makeRegion(10, {rectangle(100, 0, 99899, kRate)});
  ASSERT_TRUE(run(0));
  const MemorySource original(m_source.GetLength());
  // The fade would begin at 100 - 220 = -120. It is cut off there, not squeezed or moved, and the
  // end mirrors this.
  for (int i = 0; i < 441 - 120; ++i) {  // The first 120 frames of the fade would lie outside.
    const double share = 0.5 + 0.5 * std::cos(std::numbers::pi * (i + 120 + 0.5) / 441);
    ASSERT_NEAR(m_source.audio[0][i], original.audio[0][i] * share, 1e-6) << i;
    ASSERT_NEAR(m_source.audio[0][99999 - i], original.audio[0][99999 - i] * share, 1e-6) << i;
  }
}

TEST_F(OfflineRegionTest, EndsOfTheSourceDoNotFade) {
  for (const double end : {1e6, 1e300}) {
    m_source = MemorySource(100000);
    m_source.region = makeRegion(10, {rectangle(0, 0, end, kRate)});
    ASSERT_TRUE(run(0));
    // Exact zeros from the first frame to the last: an edge at or beyond the end of the source
    // gets no fade.
    EXPECT_EQ(m_source.audio[0], std::vector<float>(m_source.GetLength())) << end;
  }
}

TEST_F(OfflineRegionTest, SilencesABandOfFrequencies) {
  // Two of the bands reach beyond the spectrum, below 0 Hz or far above its top, and must act as
  // if cut off there.
  const std::pair<double, double> bands[] = {{1000, 2000}, {0, 600}, {-10, 2000}, {3000, 1e300}};
  for (const auto& [low, high] : bands) {
    SCOPED_TRACE(low);
    // A fresh source also clears the status list, which would otherwise grow with each band.
    m_source = MemorySource(100000);
    m_source.region = makeRegion(10, {rectangle(30000, low, 70000, high)});
    ASSERT_TRUE(run(0));
    expectUntouchedOutside(30000 - 220, 70001 + 220);
    for (const double tone : kTones) {
      EXPECT_NEAR(m_source.Level(tone, 50000), tone > low && tone < high ? 0 : kToneLevel, 1e-3) << tone;
    }
    EXPECT_EQ(m_source.status, (std::vector<std::string>{"Initializing crossover", "Running Late"}));
  }
}

TEST_F(OfflineRegionTest, SilencesAShape) {
  // The triangle covers 1500 Hz nearly all the time, 6000 Hz around its middle and 300 Hz never.
  m_source.region = makeRegion(10, {{{20000, 800}, {80000, 800}, {50000, 12000}, {20000, 800}}});
  ASSERT_TRUE(run(0));
  expectUntouchedOutside(20000 - 2000, 80000 + 2000);
  // At 28000 and 72000 the triangle is about 3790 Hz high, so it holds 1500 Hz but not 6000 Hz; in
  // the middle it reaches 12000 Hz.
  for (const std::size_t centre : {28000, 50000, 72000}) {
    SCOPED_TRACE(centre);
    EXPECT_NEAR(m_source.Level(300, centre), kToneLevel, 1e-3);
    EXPECT_NEAR(m_source.Level(1500, centre), 0, 1e-3);
    EXPECT_NEAR(m_source.Level(6000, centre), centre == 50000 ? 0 : kToneLevel, 1e-3);
  }
}

TEST_F(OfflineRegionTest, ShapesThatEndInTheTopBinTakeAllOfIt) {
  for (auto& channel : m_source.audio) {
    // Alternating 1 and -1 is a tone at exactly half the sample rate, the very top of the
    // spectrum.
    for (std::size_t i = 0; i < channel.size(); ++i) channel[i] = i % 2 == 0 ? 1 : -1;
  }
  // The shape stops 5 Hz short of the top, yet the tone there must vanish completely.
  const double top = kRate / 2 - 5;
  m_source.region = makeRegion(10, {{{20000, 800}, {80000, 800}, {80000, top}, {20000, top}, {20000, 9}}});
  ASSERT_TRUE(run(0));
  EXPECT_NEAR(m_source.audio[0][50000], 0, 1e-3);
}

TEST_F(OfflineRegionTest, LeavesHolesAlone) {
  m_source.region = makeRegion(10, {rectangle(20000, 800, 80000, 12000)});
  const EdgeLoop hole = rectangle(30000, 1200, 70000, 2000);
  // The hole belongs to loop 0, the rectangle above. Within it 1500 Hz stays, while 6000 Hz above
  // it and 1500 Hz before it are removed.
  m_source.region->GetShape().AddInnerLoop(0, hole.begin(), hole.end(), hole.rend(), hole.rend());
  ASSERT_TRUE(run(0));
  EXPECT_NEAR(m_source.Level(1500, 50000), kToneLevel, 1e-3);
  EXPECT_NEAR(m_source.Level(6000, 50000), 0, 1e-3);
  EXPECT_NEAR(m_source.Level(1500, 25000), 0, 1e-3);
}

TEST_F(OfflineRegionTest, ShapesBeginAndEndSoftlyInTime) {
  // 50 ms are 2205 frames, and half of them, 1102, are more than the 1000 frames before the last
  // shape's start.
  const struct {
    float fadeMs;
    double start, end;
  } cases[] = {{0, 30000, 50000}, {20, 30000, 50000}, {20, 500, 99500}, {50, 1000, 99000}};
  for (const auto& [fadeMs, start, end] : cases) {
    // Of a constant signal, the mask itself is left.
    for (auto& channel : m_source.audio) std::fill(channel.begin(), channel.end(), 1.0f);
    // The extra corner at 40000 keeps this from being a plain rectangle, so it is handled as a
    // shape.
    m_source.region = makeRegion(
        fadeMs, {{{start, 0}, {end, 0}, {end, kRate}, {40000, kRate - 1}, {start, kRate}, {start, 0}}});
    ASSERT_TRUE(run(0));
    const std::vector<float>& audio = m_source.audio[0];
    std::vector<std::size_t> edges;
    for (std::size_t i = 1; i < audio.size(); ++i) {
      // No step may exceed 0.005, even with a fade of 0 ms, so shapes never switch hard.
      EXPECT_NEAR(audio[i], audio[i - 1], 0.005) << i;
      // Collects the frames where the signal crosses one half. There must be just two, each within
      // 64 frames of the shape's edge.
      if ((audio[i] < 0.5f) != (audio[i - 1] < 0.5f)) edges.push_back(i);
    }
    ASSERT_EQ(edges.size(), 2u);
    EXPECT_NEAR(double(edges[0]), start, 64);
    EXPECT_NEAR(double(edges[1]), end, 64);
  }
}

TEST_F(OfflineRegionTest, LongSpectraKeepToTheHostsBlocks) {
  // A flat shape asks for the finest resolution in frequency, with hops of 8192 frames.
  m_source.region =
      makeRegion(10, {{{20000, 1495}, {80000, 1495}, {80000, 1505}, {60000, 1505}, {20000, 1495}}});
  ASSERT_TRUE(run(1));
  EXPECT_LE(m_element.longestBlock, 1024u);
}

TEST_F(OfflineRegionTest, DistantShapesRunOneByOne) {
  MemorySource source(8 * kRate);
  // The limit is two seconds plus the element's delay, 88517 frames.
  const double apart = 2 * kRate + LateElement::kDelay;
  // The first two are just near enough to each other.
  source.region =
      makeRegion(0, {rectangle(3000 + 2 * apart, 0, 4000 + 2 * apart, kRate), rectangle(0, 0, 1000, kRate),
                     rectangle(1000 + apart, 0, 2000 + apart, kRate)});
  m_element.SetParamValueByID(DSP::kUIThread, "Level", 0.0f);
  ASSERT_TRUE(m_element.RunOffline(source));
  EXPECT_EQ(source.status, (std::vector<std::string>{"Initializing crossover", "Running Late (region 1/2)",
                                                     "Running Late (region 2/2)"}));
  // One reset serves both runs.
  EXPECT_EQ(m_element.resets, 1);
  // Frame 3500 + 2 * apart is the middle of the last shape.
  EXPECT_EQ(source.audio[0][std::size_t(3500 + 2 * apart)], 0);
  EXPECT_TRUE(std::is_sorted(source.progress.begin(), source.progress.end()));
}

TEST_F(OfflineRegionTest, TellsSuccessFromFailure) {
  const auto stretch = makeRegion(10, {rectangle(30000, 0, 50000, kRate)});
  struct Case {
    const char* what;
    bool done;
    // A plain function pointer, so the lambdas can't capture anything.
    void (*prepare)(MemorySource&);
  };
  const Case cases[] = {
      {"nothing selected", true, [](MemorySource& source) { source.selectionEnd = 0; }},
      {"no region", false, [](MemorySource& source) { source.region = nullptr; }},
      {"an empty region", false, [](MemorySource& source) { source.region = makeRegion(10, {}); }},
      {"a region behind the source", true,
       [](MemorySource& source) { source.region = makeRegion(10, {rectangle(2e5, 0, 3e5, kRate)}); }},
      {"a shape below 0 Hz", false,
       [](MemorySource& source) {
         source.region = makeRegion(10, {{{0, -9}, {9e4, -9}, {9e4, 9}, {0, -9}}});
       }},
      {"the audio to fade to can't be read", false, [](MemorySource& source) { source.readsLeft = 1; }},
      {"the audio can't be read", false, [](MemorySource& source) { source.readsLeft = 2; }},
      {"cancelled at once", false, [](MemorySource& source) { source.cancelAfter = 0; }},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    m_source = MemorySource(100000);
    m_source.region = stretch;
    c.prepare(m_source);
    // Having nothing to do counts as success, while a missing or empty region counts as failure.
    EXPECT_EQ(run(0), c.done);
    expectUntouchedOutside(0, 0);
  }
  m_source = MemorySource(100000);
  m_source.region = stretch;
  // Kept out of the table, because the source stores what it is given even as it reports failure,
  // and the audio would not be untouched.
  m_source.failsToWrite = true;
  EXPECT_FALSE(run(0));
}

TEST_F(OfflineRegionTest, ElementsKnowWhereTheyAre) {
  // The stretch with its fades: half of 441 frames is added on either side, which gives 20441
  // frames.
  const std::uint64_t begin = 30000 - 220, end = 50001 + 220;
  for (const bool wantsFullBlocks : {false, true}) {
    m_source.region = makeRegion(10, {rectangle(30000, 0, 50000, kRate)});
    m_element.wantsFullBlocks = wantsFullBlocks;
    // The list grows with each piece, so the second round needs it empty.
    m_element.places.clear();
    ASSERT_TRUE(run(0));
    std::uint64_t position = begin;
    for (const LateElement::Place& place : m_element.places) {
      // Pieces follow one another without gap or overlap, and only the first one carries a stream
      // start.
      ASSERT_EQ(place.position, position);
      EXPECT_EQ(place.streamStart.has_value(), position == begin);
      position += place.frames;
      ASSERT_EQ(place.streamEnd.has_value(), position >= end) << position;
      if (place.streamEnd) {
        // The end is counted from the start of the piece. In blocks of 1024 from 29780, the one at
        // 49236 reports 985; pieces wholly behind the end report 0.
        EXPECT_EQ(*place.streamEnd, end - std::min(place.position, end));
      }
    }
    // What the element is late by follows as silence.
    const std::uint64_t needed = end - begin + LateElement::kDelay;
    // 20441 + 317 = 20758 frames are needed; full blocks round that up to 21 * 1024 = 21504.
    EXPECT_EQ(position - begin, wantsFullBlocks ? (needed + 1023) / 1024 * 1024 : needed);
    expectUntouchedOutside(begin, end);
  }
}

TEST_F(OfflineRegionTest, AnalysingElementsOnlyListen) {
  m_source.region = makeRegion(10, {rectangle(30000, 1000, 50000, 2000)});
  // Level 0 would silence the band if the output were written back, so untouched audio shows that
  // it isn't.
  m_element.producesOutput = false;
  ASSERT_TRUE(run(0));
  expectUntouchedOutside(0, 0);
  // The element must still have been given the audio.
  EXPECT_GT(m_element.longestBlock, 0u);
}

}  // namespace
