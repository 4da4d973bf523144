// Our Fourier transforms beside those of KISS FFT and of FFTW (estimated plans), which they are to beat.
#include "DSP/Toolkit/IPPFFT.h"

#include <benchmark/benchmark.h>
#include <fftw3.h>
#include <kiss_fftr.h>

#include <complex>
#include <kissfft.hh>
#include <vector>

#include "tests/Support/Noise.h"

namespace {

constexpr int kLongOrder = 17;

void RealFloat_Ours(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << bench.range(0);
  const std::vector<float> src = noise<float>(size);
  std::vector<float> dst(size + 2);
  const IPP::FFTImpl<IPP::FFTState_Float, float> fft(static_cast<std::uint32_t>(bench.range(0)));
  for (auto _ : bench) {
    IPP::FFTFwd_RToCCS_Float(src.data(), dst.data(), fft.state, fft.buffer);
    benchmark::ClobberMemory();
  }
}

void RealFloat_KISS(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << bench.range(0);
  const std::vector<float> src = noise<float>(size);
  std::vector<kiss_fft_cpx> dst(size / 2 + 1);
  const kiss_fftr_cfg config = kiss_fftr_alloc(static_cast<int>(size), 0, nullptr, nullptr);
  for (auto _ : bench) {
    kiss_fftr(config, src.data(), dst.data());
    benchmark::ClobberMemory();
  }
  kiss_fftr_free(config);
}

void RealFloat_FFTW(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << bench.range(0);
  std::vector<float> src = noise<float>(size);
  std::vector<fftwf_complex> dst(size / 2 + 1);
  const fftwf_plan plan = fftwf_plan_dft_r2c_1d(static_cast<int>(size), src.data(), dst.data(),
                                                FFTW_ESTIMATE | FFTW_PRESERVE_INPUT);
  for (auto _ : bench) {
    fftwf_execute(plan);
    benchmark::ClobberMemory();
  }
  fftwf_destroy_plan(plan);
}

void ComplexDouble_Ours(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << kLongOrder;
  const std::vector<double> re = noise<double>(size), im = noise<double>(size);
  std::vector<double> dstRe(size), dstIm(size);
  IPP::FFTState_Complex_Double_Deinterleaved* state = nullptr;
  IPP::FFTInit_Complex_Double_Deinterleaved(&state, kLongOrder);
  for (auto _ : bench) {
    IPP::FFTFwd_CToC_Complex_Double_Deinterleaved(re.data(), im.data(), dstRe.data(), dstIm.data(), state);
    benchmark::ClobberMemory();
  }
  IPP::FFTFree_Complex_Double_Deinterleaved(state);
}

// The packaged library knows floats only, but the header that comes with it is made for any type.
void ComplexDouble_KISS(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << kLongOrder;
  const std::vector<double> parts = noise<double>(2 * size);
  std::vector<std::complex<double>> src(size), dst(size);
  for (std::size_t i = 0; i < size; ++i) src[i] = {parts[2 * i], parts[2 * i + 1]};
  kissfft<double> fft(size, false);
  for (auto _ : bench) {
    fft.transform(src.data(), dst.data());
    benchmark::ClobberMemory();
  }
}

void ComplexFloat_KISS(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << kLongOrder;
  const std::vector<float> parts = noise<float>(2 * size);
  std::vector<kiss_fft_cpx> src(size), dst(size);
  for (std::size_t i = 0; i < size; ++i) src[i] = {parts[2 * i], parts[2 * i + 1]};
  const kiss_fft_cfg config = kiss_fft_alloc(static_cast<int>(size), 0, nullptr, nullptr);
  for (auto _ : bench) {
    kiss_fft(config, src.data(), dst.data());
    benchmark::ClobberMemory();
  }
  kiss_fft_free(config);
}

void ComplexDouble_FFTW(benchmark::State& bench) {
  const std::size_t size = std::size_t{1} << kLongOrder;
  std::vector<fftw_complex> src(size), dst(size);
  const fftw_plan plan =
      fftw_plan_dft_1d(static_cast<int>(size), src.data(), dst.data(), FFTW_FORWARD, FFTW_ESTIMATE);
  const std::vector<double> parts = noise<double>(2 * size);
  for (std::size_t i = 0; i < 2 * size; ++i) src[i / 2][i % 2] = parts[i];
  for (auto _ : bench) {
    fftw_execute(plan);
    benchmark::ClobberMemory();
  }
  fftw_destroy_plan(plan);
}

BENCHMARK(RealFloat_Ours)->DenseRange(8, 14);
BENCHMARK(RealFloat_KISS)->DenseRange(8, 14);
BENCHMARK(RealFloat_FFTW)->DenseRange(8, 14);
BENCHMARK(ComplexDouble_Ours)->Unit(benchmark::kMicrosecond);
BENCHMARK(ComplexDouble_KISS)->Unit(benchmark::kMicrosecond);
BENCHMARK(ComplexFloat_KISS)->Unit(benchmark::kMicrosecond);
BENCHMARK(ComplexDouble_FFTW)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
