#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <new>
#include <type_traits>
#include <vector>

/// The primitives for arrays of samples, pixels and bytes that everything else is built on.
///
/// One free function for each operation and element type: first the number of elements (never bytes), then
/// the sources, the destinations and last the constants. `InPlace` marks those that replace a source. None of
/// them holds state, locks or checks its pointers, and only the `Malloc` functions allocate; all may run on
/// any thread, and a length of 0 does nothing. Where an element depends on its own place only, the
/// destination may be one of the sources, but must not overlap it otherwise.
namespace IPP {

/// One element of an interleaved complex array.
struct Complex_Float {
  float re;
  float im;
};
struct Complex_Double {
  double re;
  double im;
};

/// Uninitialised memory, aligned to 16 bytes. A length of 0 gives a pointer of its own, too.
/// Throws `std::bad_alloc`. Release each block with the `Free` of its own type; null is ignored.
std::uint8_t* Malloc_Byte(std::uint32_t len);
std::int16_t* Malloc_Short(std::uint32_t len);
float* Malloc_Float(std::uint32_t len);
double* Malloc_Double(std::uint32_t len);
void Free_Byte(std::uint8_t* block);
void Free_Short(std::int16_t* block);
void Free_Float(float* block);
void Free_Double(double* block);

/// Copies; source and destination must not overlap.
void Copy_Byte(std::uint32_t len, const std::uint8_t* src, std::uint8_t* dst);
void Copy_Char(std::uint32_t len, const char* src, char* dst);
void Copy_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* dst);
void Copy_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t* dst);
void Copy_UInt32(std::uint32_t len, const std::uint32_t* src, std::uint32_t* dst);
void Copy_Float(std::uint32_t len, const float* src, float* dst);
void Copy_Double(std::uint32_t len, const double* src, double* dst);

/// Copies whose source and destination may overlap.
void Move_Byte(std::uint32_t len, const std::uint8_t* src, std::uint8_t* dst);
void Move_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* dst);
void Move_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t* dst);
void Move_Float(std::uint32_t len, const float* src, float* dst);
void Move_Double(std::uint32_t len, const double* src, double* dst);

/// Fills. -0.0 fills as +0.0.
void Set_Byte(std::uint32_t len, std::uint8_t* dst, std::uint8_t value);
void Set_Short(std::uint32_t len, std::int16_t* dst, std::int16_t value);
void Set_Int32(std::uint32_t len, std::int32_t* dst, std::int32_t value);
void Set_UInt32(std::uint32_t len, std::uint32_t* dst, std::uint32_t value);
void Set_Float(std::uint32_t len, float* dst, float value);
void Set_Double(std::uint32_t len, double* dst, double value);

void Zero_Byte(std::uint32_t len, std::uint8_t* dst);
void Zero_Short(std::uint32_t len, std::int16_t* dst);
void Zero_Int32(std::uint32_t len, std::int32_t* dst);
void Zero_UInt32(std::uint32_t len, std::uint32_t* dst);
void Zero_Float(std::uint32_t len, float* dst);
void Zero_Double(std::uint32_t len, double* dst);

/// Conversions. `Scaled` multiplies by 2^-scale: 15 turns 16-bit samples into -1 to 1, -15 turns them back.
void Convert_Byte_Float(std::uint32_t len, const std::uint8_t* src, float* dst);
void Convert_Short_Float_Scaled(std::uint32_t len, const std::int16_t* src, float* dst, std::int32_t scale);
void Convert_Short_Double_Scaled(std::uint32_t len, const std::int16_t* src, double* dst, std::int32_t scale);
void Convert_Int32_Float_Scaled(std::uint32_t len, const std::int32_t* src, float* dst, std::int32_t scale);
void Convert_Int32_Double_Scaled(std::uint32_t len, const std::int32_t* src, double* dst, std::int32_t scale);
void Convert_Float_Double(std::uint32_t len, const float* src, double* dst);
void Convert_Double_Float(std::uint32_t len, const double* src, float* dst);

/// Conversions to integers saturate, NaN gives 0. They truncate towards zero unless `round` is set, which
/// takes the nearest integer: of an exact half the one away from zero, but the even one where 32 bits are not
/// scaled.
void Convert_Float_Short_Scaled(std::uint32_t len, const float* src, std::int16_t* dst, std::int32_t scale,
                                bool round);
void Convert_Float_Int32_Scaled(std::uint32_t len, const float* src, std::int32_t* dst, std::int32_t scale,
                                bool round);

/// Between one array for each channel, of `len` elements, and one array that takes the channels in turns.
void Interleave_Float(std::uint32_t channels, std::uint32_t len, const float* const* srcs, float* dst);
void Interleave_Double(std::uint32_t channels, std::uint32_t len, const double* const* srcs, double* dst);
void Interleave_Short(std::uint32_t channels, std::uint32_t len, const std::int16_t* const* srcs,
                      std::int16_t* dst);
void Deinterleave_Float(std::uint32_t channels, std::uint32_t len, const float* src, float* const* dsts);
void Deinterleave_Double(std::uint32_t channels, std::uint32_t len, const double* src, double* const* dsts);
void InterleavePairs_Short(std::uint32_t len, const std::int16_t* a, const std::int16_t* b,
                           std::int16_t* dst);
void SplitPairs_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* a, std::int16_t* b);

void RealToComplex_Float(std::uint32_t len, const float* re, const float* im, Complex_Float* dst);
void ComplexToReal_Float(std::uint32_t len, const Complex_Float* src, float* re, float* im);
/// As `RealToComplex_Float`, but either source may be null and then counts as zeros. Without any source the
/// destination stays as it is.
void ToComplex_Float(std::uint32_t len, const float* re, const float* im, Complex_Float* dst);
void Real_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst);
void Imag_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst);

void Reverse_Float_InPlace(std::uint32_t len, float* srcDst);
void Reverse_Double_InPlace(std::uint32_t len, double* srcDst);
void Reverse_Float(std::uint32_t len, const float* src, float* dst);
void Reverse_Double(std::uint32_t len, const double* src, double* dst);

bool Equal_Byte(std::uint32_t len, const std::uint8_t* a, const std::uint8_t* b);

/// Stand in where a table of functions asks for one that has nothing to do.
int ReturnZero();
bool ReturnTrue();

/// Gives standard containers the memory of the `Malloc` functions.
template <typename T>
class Allocator {
 public:
  using value_type = T;
  using is_always_equal = std::true_type;

  Allocator() noexcept = default;
  template <typename U>
  Allocator(const Allocator<U>&) noexcept {}

  T* allocate(std::size_t count) {
    static_assert(alignof(T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
    if constexpr (std::is_same_v<T, float>) {
      return Malloc_Float(checkedLength(count, 1));
    } else if constexpr (std::is_same_v<T, double>) {
      return Malloc_Double(checkedLength(count, 1));
    } else {
      return reinterpret_cast<T*>(Malloc_Byte(checkedLength(count, sizeof(T))));
    }
  }

  void deallocate(T* block, std::size_t) noexcept {
    if constexpr (std::is_same_v<T, float>) {
      Free_Float(block);
    } else if constexpr (std::is_same_v<T, double>) {
      Free_Double(block);
    } else {
      Free_Byte(reinterpret_cast<std::uint8_t*>(block));
    }
  }

  template <typename U>
  friend bool operator==(const Allocator&, const Allocator<U>&) noexcept {
    return true;
  }

 private:
  static std::uint32_t checkedLength(std::size_t count, std::size_t unitsPerElement) {
    if (count > std::numeric_limits<std::uint32_t>::max() / unitsPerElement) throw std::bad_alloc();
    return static_cast<std::uint32_t>(count * unitsPerElement);
  }
};

/// The samples of one channel. New elements are 0.
using FloatVector = std::vector<float, Allocator<float>>;

}  // namespace IPP
