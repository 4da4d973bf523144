#pragma once

#include <cstdint>

#include "DSP/Toolkit/IPPMemory.h"

/// Arithmetic and statistics over arrays; `IPPMemory.h` tells what all these functions have in common.
namespace IPP {

void Add_Float(std::uint32_t len, const float* a, const float* b, float* dst);
void Add_Double(std::uint32_t len, const double* a, const double* b, double* dst);
void Add_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);
void Add_Double_InPlace(std::uint32_t len, const double* src, double* srcDst);
void AddC_Float(std::uint32_t len, const float* src, float value, float* dst);
void AddC_Float_InPlace(std::uint32_t len, float* srcDst, float value);
void AddC_Double_InPlace(std::uint32_t len, double* srcDst, double value);
/// Wraps around.
void AddC_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t value, std::int32_t* dst);
void AddC_Int32_InPlace(std::uint32_t len, std::int32_t* srcDst, std::int32_t value);

/// srcDst - src
void Sub_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);
void Sub_Double_InPlace(std::uint32_t len, const double* src, double* srcDst);
void SubC_Float_InPlace(std::uint32_t len, float* srcDst, float value);
void SubC_Double_InPlace(std::uint32_t len, double* srcDst, double value);
/// value - srcDst
void SubCRev_Float_InPlace(std::uint32_t len, float* srcDst, float value);
void SubCRev_Double_InPlace(std::uint32_t len, double* srcDst, double value);

/// srcDst + a * b
void AddProduct_Float(std::uint32_t len, const float* a, const float* b, float* srcDst);
void AddProductC_Float(std::uint32_t len, const float* src, float value, float* srcDst);
void AddProduct_Complex_Float(std::uint32_t len, const Complex_Float* a, const Complex_Float* b,
                              Complex_Float* srcDst);

void Mul_Float(std::uint32_t len, const float* a, const float* b, float* dst);
void Mul_Double(std::uint32_t len, const double* a, const double* b, double* dst);
void Mul_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);
void Mul_Double_InPlace(std::uint32_t len, const double* src, double* srcDst);
void MulC_Float(std::uint32_t len, const float* src, float value, float* dst);
void MulC_Double(std::uint32_t len, const double* src, double value, double* dst);
void MulC_Float_InPlace(std::uint32_t len, float* srcDst, float value);
void MulC_Double_InPlace(std::uint32_t len, double* srcDst, double value);
void Mul_Complex_Float(std::uint32_t len, const Complex_Float* a, const Complex_Float* b, Complex_Float* dst);
void Mul_Complex_Double(std::uint32_t len, const Complex_Double* a, const Complex_Double* b,
                        Complex_Double* dst);
void Mul_Complex_Float_InPlace(std::uint32_t len, const Complex_Float* src, Complex_Float* srcDst);
void Mul_Complex_Double_InPlace(std::uint32_t len, const Complex_Double* src, Complex_Double* srcDst);

/// a / b and srcDst / src. If any divisor is 0, nothing is written at all.
void Div_Float(std::uint32_t len, const float* a, const float* b, float* dst);
void Div_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);
void Div_Double_InPlace(std::uint32_t len, const double* src, double* srcDst);
/// Divides by 0, too.
void DivC_Float_InPlace(std::uint32_t len, float* srcDst, float value);
void DivC_Double_InPlace(std::uint32_t len, double* srcDst, double value);

void Abs_Float(std::uint32_t len, const float* src, float* dst);
void Abs_Double(std::uint32_t len, const double* src, double* dst);
void Abs_Float_InPlace(std::uint32_t len, float* srcDst);
void Abs_Double_InPlace(std::uint32_t len, double* srcDst);

/// Limits to `range`, a pair of floats: the lowest and the highest value.
void Clip_Float_InPlace(std::uint32_t len, float* srcDst, const float* range);
/// Raises what is lower than `level` to it. NaN stays.
void ThresholdLT_Float_InPlace(std::uint32_t len, float* srcDst, float level);
void ThresholdLT_Double_InPlace(std::uint32_t len, double* srcDst, double level);
/// Lowers what is greater than `level` to it. NaN stays.
void ThresholdGT_Float_InPlace(std::uint32_t len, float* srcDst, float level);
void ThresholdGT_Double_InPlace(std::uint32_t len, double* srcDst, double level);
/// 1 / srcDst, where magnitudes below `level` count as `level`: the result is never beyond 1 / level.
void ThresholdLTInv_Float_InPlace(std::uint32_t len, float* srcDst, float level);
void ThresholdLTInv_Double_InPlace(std::uint32_t len, double* srcDst, double level);
/// The same for complex numbers, whose small ones become the real 1 / level. Nothing happens unless `level`
/// is above 0.
void ThresholdLTInv_Complex_Float_InPlace(std::uint32_t len, Complex_Float* srcDst, float level);
void ThresholdLTInv_Complex_Double_InPlace(std::uint32_t len, Complex_Double* srcDst, double level);

/// (src - sub) / div
void Normalize_Float(std::uint32_t len, const float* src, float* dst, float sub, float div);
void Normalize_Double(std::uint32_t len, const double* src, double* dst, double sub, double div);
/// The greater or the lesser of the two, for each element.
void MaxEvery_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);
void MinEvery_Float_InPlace(std::uint32_t len, const float* src, float* srcDst);

void Exp_Float(std::uint32_t len, const float* src, float* dst);
void Exp_Double(std::uint32_t len, const double* src, double* dst);
void Exp_Float_InPlace(std::uint32_t len, float* srcDst);
void Exp_Double_InPlace(std::uint32_t len, double* srcDst);
void Ln_Float(std::uint32_t len, const float* src, float* dst);
void Ln_Double(std::uint32_t len, const double* src, double* dst);
void Ln_Float_InPlace(std::uint32_t len, float* srcDst);
void Sqrt_Float(std::uint32_t len, const float* src, float* dst);
void Sqrt_Double(std::uint32_t len, const double* src, double* dst);
void Sqrt_Float_InPlace(std::uint32_t len, float* srcDst);
void Sqrt_Double_InPlace(std::uint32_t len, double* srcDst);
void Cos_Float(std::uint32_t len, const float* src, float* dst);
void Cos_Double(std::uint32_t len, const double* src, double* dst);

void Magnitude_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst);
void Magnitude_Split_Double(std::uint32_t len, const double* re, const double* im, double* dst);
/// The squares of the magnitudes.
void PowerSpectrum_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst);
/// Phases in radians.
void CartToPolar_Complex_Float(std::uint32_t len, const Complex_Float* src, float* mag, float* phase);
void PolarToCart_Complex_Float(std::uint32_t len, const float* mag, const float* phase, Complex_Float* dst);

/// These give 0 for a length of 0.
float Sum_Float(std::uint32_t len, const float* src);
double Sum_Double(std::uint32_t len, const double* src);
float Max_Float(std::uint32_t len, const float* src);
double Max_Double(std::uint32_t len, const double* src);
float Min_Float(std::uint32_t len, const float* src);
double Min_Double(std::uint32_t len, const double* src);
/// Where the greatest (least) element stands first. Its value goes to `maxOut` (`minOut`) unless that is
/// null; a length of 0 stores nothing.
std::uint32_t MaxIndex_Float(std::uint32_t len, const float* src, float* maxOut);
std::uint32_t MinIndex_Float(std::uint32_t len, const float* src, float* minOut);
void MinMax_Float(std::uint32_t len, const float* src, float* minOut, float* maxOut);
/// Root of the sum of the squares.
float Norm_L2_Float(std::uint32_t len, const float* src);
float DotProduct_Float(std::uint32_t len, const float* a, const float* b);
double DotProduct_Double(std::uint32_t len, const double* a, const double* b);

/// These two add in the order of the elements, in single precision, and give NaN for a length of 0.
float Mean_Float(std::uint32_t len, const float* src);
/// Of the whole population: divided by `len`.
float StdDev_Float(std::uint32_t len, const float* src);

/// Convolves `a` with `b` into lenA + lenB - 1 values, or none if either is empty. `dst` must not overlap
/// them.
void Conv_Float(std::uint32_t lenA, const float* a, std::uint32_t lenB, const float* b, float* dst);
void Conv_Double(std::uint32_t lenA, const double* a, std::uint32_t lenB, const double* b, double* dst);

}  // namespace IPP
