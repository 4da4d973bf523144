#pragma once

namespace UI {

/// One control of the faceplate. Its place stands in the layout file, under its name.
///
/// A new control takes a row in the table below, a stop in the tab order, and a place in
/// `resources/UI/scenes/layout.py`: `make-all.sh` beside it writes the layout file anew from there, over
/// whatever was changed in that file alone. A new kind is made in `MainWindow.cpp`.
struct FaceplateControl {
  enum Kind {
    kFader,
    kSwitch,
    kScratchKnob,
    kDustKnob,
    kYearKnob,
    kRPMKnob,
    kDustLight,
    kScratchLight,
    kWarpDisplay,
    kWarpButton,
    kInputMeter,
    kOutputMeter,
  };

  const char* name;
  Kind kind;
  /// Where the control finds its parameter; a lamp or meter has an element alone.
  const char* element;
  const char* parameter = nullptr;
};

/// In the order in which they are made, which is the order in which they are drawn.
inline constexpr FaceplateControl kFaceplateControls[] = {
    {"Mechanical Noise Slider", FaceplateControl::kFader, "Tarvo", "Mechanical Noise Gain"},
    {"Wear Slider", FaceplateControl::kFader, "Tarvo", "Wear Percent"},
    {"Electrical Noise Slider", FaceplateControl::kFader, "Tarvo", "Electrical Noise Gain"},
    {"Dust Slider", FaceplateControl::kFader, "Tarvo", "Dust Gain"},
    {"Scratch Slider", FaceplateControl::kFader, "Tarvo", "Scratch Gain"},
    {"Warp Depth Slider", FaceplateControl::kFader, "Tarvo", "Warp Percent"},
    {"Input Gain Slider", FaceplateControl::kFader, "Gain", "Gain Input Locked"},
    {"Output Gain Slider", FaceplateControl::kFader, "Gain", "Gain Output Locked"},
    {"Stereo Switch", FaceplateControl::kSwitch, "Tarvo", "Mix to Mono"},
    {"Bypass Switch", FaceplateControl::kSwitch, "Global", "Bypass"},
    {"Scratch Amount Knob", FaceplateControl::kScratchKnob, "Tarvo", "Scratch Percent"},
    {"Dust Amount Knob", FaceplateControl::kDustKnob, "Tarvo", "Dust Percent"},
    {"Year Knob", FaceplateControl::kYearKnob, "Tarvo", "Year"},
    {"RPM Knob", FaceplateControl::kRPMKnob, "Tarvo", "RPM Type"},
    {"Dust Indicator Light", FaceplateControl::kDustLight, "Tarvo"},
    {"Scratch Indicator Light", FaceplateControl::kScratchLight, "Tarvo"},
    {"Warp Display", FaceplateControl::kWarpDisplay, "Tarvo", "Warp Model"},
    {"Warp Model Button 0", FaceplateControl::kWarpButton, "Tarvo", "Warp Model"},
    {"Warp Model Button 1", FaceplateControl::kWarpButton, "Tarvo", "Warp Model"},
    {"Warp Model Button 2", FaceplateControl::kWarpButton, "Tarvo", "Warp Model"},
    {"Warp Model Button 3", FaceplateControl::kWarpButton, "Tarvo", "Warp Model"},
    {"Input Level Meter", FaceplateControl::kInputMeter, "InputLevel"},
    {"Output Level Meter", FaceplateControl::kOutputMeter, "OutputLevel"},
};

/// The way of the Tab key.
inline constexpr const char* kFaceplateTabOrder[] = {
    "Mechanical Noise Slider",
    "Wear Slider",
    "Electrical Noise Slider",
    "Dust Slider",
    "Dust Amount Knob",
    "Scratch Slider",
    "Scratch Amount Knob",
    "Warp Depth Slider",
    "SpinDown Button",
    "Input Gain Slider",
    "Output Gain Slider",
    "Stereo Switch",
    "Bypass Switch",
    "Warp Display",
    "Year Knob",
    "RPM Knob",
};

}  // namespace UI
