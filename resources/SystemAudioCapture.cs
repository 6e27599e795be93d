// Captures what a Windows computer plays. Standard output gets interleaved 32-bit float frames, standard error a line
// of JSON for each event. It ends when its input closes. Windows PowerShell compiles it, which knows C# 5 and no later.
//
//   --mode process-exclude --pid ID           everything but what this process and its children play
//   --mode endpoint --role console            the default output
//   --mode endpoint --role communications     the output for calls; --skip-if-console refuses it when both are the same

// PowerShell takes every warning for an error. These two are about fields that only Windows reads.
#pragma warning disable 169, 649

using System;
using System.Diagnostics;
using System.Globalization;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using System.Threading;

namespace Quorvel
{
    /// <summary>
    /// Turns a sound source into one unbroken stream. `Run` picks the source;
    /// `CaptureUntilInputCloses` then goes in rounds: activate a client, start it, let `Copy` move
    /// packets to the output, release it. A round ends when the default output changes or a COM
    /// call fails, and the next one writes on in the same format. A second thread watches the input
    /// and shares `isInputClosed` and `SoundIsReady` with the capturing one. Events go to standard
    /// error, so they never mix with the samples.
    /// </summary>
    public static class SystemAudioCapture
    {
        const int SampleRate = 48000;
        const int Channels = 2;
        /// <summary>
        /// 2 channels of 4 bytes, so 8.
        /// </summary>
        const int FrameBytes = Channels * sizeof(float);
        /// <summary>
        /// In units of 100 nanoseconds, of which a millisecond has 10,000: this is 200 ms.
        /// </summary>
        const long BufferDuration = 200 * 10000;
        // Windows converts to our format, so that it stays the same when another output takes over.
        const uint StreamFlags = Flags.Loopback | Flags.EventCallback | Flags.ConvertFormat | Flags.ConvertWell;

        /// <summary>
        /// The longest wait before packets are looked for again. It has to stay well below the 200
        /// ms of the buffer, or sound would be lost.
        /// </summary>
        const int WaitMs = 20;
        const int CheckOutputMs = 1000;
        const int ReportLevelMs = 5000;
        const int RetryMs = 250;
        /// <summary>
        /// Counts from the first failure in a row, not from the latest.
        /// </summary>
        const int GiveUpMs = 10000;

        /// <summary>
        /// Set by Windows when there is sound and by the watcher when the input closes. It lets one
        /// wait through and resets itself. Successive clients get the same handle.
        /// </summary>
        static readonly AutoResetEvent SoundIsReady = new AutoResetEvent(false);
        /** Since sound could last be captured. */
        static readonly Stopwatch Failing = new Stopwatch();
        /// <summary>
        /// Written by the watcher and read by the capturing thread, hence volatile.
        /// </summary>
        static volatile bool isInputClosed;
        /// <summary>
        /// The step last begun, which the error event names. It has to be set before the step, not
        /// after it.
        /// </summary>
        static string stage = "arguments";

        public static void Run(string[] args)
        {
            try
            {
                CaptureUntilInputCloses(ParseSource(args), Console.OpenStandardOutput());
            }
            catch (Exception error)
            {
                // An unknown mode, for example, throws an `ArgumentException`, whose negative
                // number reads 0x80070057 in this form.
                string code = "0x" + Marshal.GetHRForException(error).ToString("X8");
                Report("error", Field("stage", stage), Field("message", error.Message), Field("hr", code));
            }
        }

        /// <summary>
        /// Runs while `stage` is still "arguments". A missing process ID arrives as an empty text,
        /// which `uint.Parse` refuses. A role other than "communications" means the default output.
        /// </summary>
        static ISoundSource ParseSource(string[] args)
        {
            string mode = ValueOf(args, "--mode");
            if (mode == "process-exclude") return new OtherProcesses(uint.Parse(ValueOf(args, "--pid")));
            if (mode != "endpoint") throw new ArgumentException("Unknown mode");
            bool isForCalls = ValueOf(args, "--role") == "communications";
            return new DefaultOutput(isForCalls, Array.IndexOf(args, "--skip-if-console") >= 0);
        }

        /// <summary>
        /// Gives an empty text, not null, when the name is missing or is the last argument.
        /// </summary>
        static string ValueOf(string[] args, string name)
        {
            int at = Array.IndexOf(args, name);
            return at >= 0 && at + 1 < args.Length ? args[at + 1] : "";
        }

        internal static void CaptureUntilInputCloses(ISoundSource source, Stream output)
        {
            bool hasStarted = false;
            while (!isInputClosed)
            {
                // Stays null when `Activate` throws, which tells the `finally` block that there is
                // nothing to release.
                IAudioClient client = null;
                try
                {
                    stage = "activate";
                    client = source.Activate();
                    stage = "start";
                    IAudioCaptureClient capture = Start(client);
                    stage = "capture";
                    // True for the first round that succeeds. Later ones go on without a second
                    // "started" event or a second watcher.
                    if (!hasStarted)
                    {
                        ReportStart(source);
                        // Not earlier: a library that looks at the input while it loads would wait for this thread.
                        WatchInput();
                        hasStarted = true;
                    }
                    Copy(capture, source, output);
                }
                catch (COMException)
                {
                    // An output was unplugged. In a moment Windows has another default.
                    Failing.Start();
                    // A failure before the first start is final. Later ones are tried again:
                    // `Start` on a running stopwatch changes nothing, so the time adds up until
                    // `Copy` resets it. If the tries fail at once, 10 seconds hold about 40 of
                    // them. Exceptions of other types are not caught here and end the capture in
                    // `Run`.
                    if (!hasStarted || Failing.ElapsedMilliseconds > GiveUpMs) throw;
                    Thread.Sleep(RetryMs);
                }
                finally
                {
                    // Also runs when `Copy` returns normally, so the old client is gone before the
                    // next is activated. After a failure it comes after the pause.
                    if (client != null) Release(client);
                }
            }
        }

        /// <summary>
        /// The order is prescribed by Windows: the client must be initialised before it takes the
        /// event or gives out a service, and with `EventCallback` it needs the event before it
        /// starts.
        /// </summary>
        static IAudioCaptureClient Start(IAudioClient client)
        {
            // Describes 48,000 frames of 8 bytes, thus 384,000 bytes a second, with 32 bits a
            // sample. The fields depend on each other, and Windows refuses a format in which they
            // disagree. `ExtraBytes` stays 0, as nothing follows.
            WaveFormat format = new WaveFormat
            {
                Kind = WaveFormat.Float,
                Channels = Channels,
                SampleRate = SampleRate,
                BytesPerSecond = SampleRate * FrameBytes,
                FrameBytes = FrameBytes,
                SampleBits = 8 * sizeof(float),
            };
            // The first 0 is shared mode, in which the period has to be 0 as well.
            client.Initialize(0, StreamFlags, BufferDuration, 0, ref format, IntPtr.Zero);
            // The bare handle does not keep the event alive. The static field does, for as long as
            // the process runs.
            client.SetEventHandle(SoundIsReady.SafeWaitHandle.DangerousGetHandle());
            Guid id = typeof(IAudioCaptureClient).GUID;
            IAudioCaptureClient capture = (IAudioCaptureClient)client.GetService(ref id);
            client.Start();
            return capture;
        }

        /** Returns when the input has closed, or when the computer plays its sound somewhere else. */
        static void Copy(IAudioCaptureClient capture, ISoundSource source, Stream output)
        {
            Level level = new Level();
            Stopwatch sinceCheck = Stopwatch.StartNew();
            while (!isInputClosed)
            {
                // Early versions of Windows 10 do not signal it for an output, so it only shortens the wait.
                SoundIsReady.WaitOne(WaitMs);
                // Several packets may have gathered during one wait, so it reads until none is
                // left.
                while (capture.GetNextPacketSize() > 0)
                {
                    byte[] sound = ReadPacket(capture);
                    // Throws an `IOException` when the reader has gone. That is no `COMException`,
                    // so it is not tried again.
                    output.Write(sound, 0, sound.Length);
                    level.Add(sound);
                }
                if (level.AgeMs > ReportLevelMs)
                {
                    level.Report(FrameBytes);
                    level = new Level();
                }
                // Looking up the default output is left to once a second rather than done after
                // each wait.
                if (sinceCheck.ElapsedMilliseconds < CheckOutputMs) continue;
                if (source.HasMoved()) return;
                // Reached only after a second of capture on an output that is still the right one.
                // A client that starts but fails sooner does not stop the clock, so `GiveUpMs`
                // still applies.
                Failing.Reset();
                sinceCheck.Restart();
            }
        }

        static byte[] ReadPacket(IAudioCaptureClient capture)
        {
            IntPtr data;
            uint frames, flags;
            ulong devicePosition, clockPosition;
            // Lends memory that belongs to Windows until `ReleaseBuffer`, so the copy has to be
            // made in between.
            capture.GetBuffer(out data, out frames, out flags, out devicePosition, out clockPosition);
            byte[] sound = new byte[frames * FrameBytes];
            // In a silent packet the data means nothing. The new array is already zero, which is
            // silence in floats, and keeps its full length so that the stream does not run short:
            // 480 frames still give 3840 bytes.
            if ((flags & Flags.PacketIsSilent) == 0) Marshal.Copy(data, sound, 0, sound.Length);
            capture.ReleaseBuffer(frames);
            return sound;
        }

        static void Release(IAudioClient client)
        {
            try
            {
                client.Stop();
            }
            catch (COMException)
            {
                // Its output is gone.
            }
            // `ReleaseComObject` throws for an ordinary .NET object, which an `ISoundSource` could
            // also return. Released here, the client does not linger until the garbage collector
            // comes.
            if (Marshal.IsComObject(client)) Marshal.ReleaseComObject(client);
        }

        static void WatchInput()
        {
            Thread watcher = new Thread(() =>
            {
                try
                {
                    Stream input = Console.OpenStandardInput();
                    // What arrives is ignored; -1 marks the end.
                    while (input.ReadByte() >= 0) { }
                }
                catch (IOException)
                {
                    // Whoever held the other end was killed.
                }
                // Set before the event, so that the capturing thread finds it true when it wakes
                // up.
                isInputClosed = true;
                SoundIsReady.Set();
            });
            // A thread blocked in reading must not keep the process alive after the capture has
            // ended with an error.
            watcher.IsBackground = true;
            watcher.Start();
        }

        static void ReportStart(ISoundSource source)
        {
            Report(
                "started",
                Field("mode", source.Mode),
                Field("sampleRate", SampleRate),
                Field("channels", Channels),
                Field("endpointName", source.EndpointName),
                source.IsAlsoConsole.HasValue ? Field("sameAsConsole", source.IsAlsoConsole.Value) : "");
        }

        /// <summary>
        /// The fields bring their own leading commas, so they are simply joined, and an empty one
        /// disappears, as `ReportStart` uses it for an unknown `sameAsConsole`. ASCII is enough
        /// because `ToJson` escapes the rest. The names are not escaped and have to be plain.
        /// </summary>
        internal static void Report(string name, params string[] fields)
        {
            byte[] line = Encoding.ASCII.GetBytes("{\"event\":\"" + name + "\"" + string.Concat(fields) + "}\n");
            try
            {
                Console.OpenStandardError().Write(line, 0, line.Length);
            }
            catch (IOException)
            {
                // Nobody listens any more.
            }
        }

        internal static string Field(string name, object value)
        {
            return ",\"" + name + "\":" + ToJson(value);
        }

        /// <summary>
        /// Handles bool apart because .NET would write "True", which is no JSON. The invariant
        /// culture keeps the decimal point where the system's language has a comma. Integers go
        /// through the general conversion.
        /// </summary>
        static string ToJson(object value)
        {
            if (value == null) return "null";
            if (value is bool) return (bool)value ? "true" : "false";
            if (value is double) return ((double)value).ToString("R", CultureInfo.InvariantCulture);
            if (!(value is string)) return Convert.ToString(value, CultureInfo.InvariantCulture);
            StringBuilder json = new StringBuilder("\"");
            foreach (char each in (string)value)
            {
                // The console's character set may lack it.
                bool isPlain = each >= ' ' && each <= '~' && each != '"' && each != '\\';
                json.Append(isPlain ? each.ToString() : "\\u" + ((int)each).ToString("x4"));
            }
            return json.Append('"').ToString();
        }
    }

    /// <summary>
    /// Measures the loudness of one stretch of sound. `Copy` feeds it the packets, reports it after
    /// `ReportLevelMs` and then begins a new one, so it has no reset.
    /// </summary>
    class Level
    {
        readonly Stopwatch age = Stopwatch.StartNew();
        double sumOfSquares;
        double peak;
        long bytes;

        public long AgeMs
        {
            get { return age.ElapsedMilliseconds; }
        }

        public void Add(byte[] sound)
        {
            bytes += sound.Length;
            // Steps from sample to sample with both channels treated alike. The length has to be a
            // multiple of 4, which whole frames guarantee.
            for (int at = 0; at < sound.Length; at += sizeof(float))
            {
                double sample = Math.Abs(BitConverter.ToSingle(sound, at));
                sumOfSquares += sample * sample;
                peak = Math.Max(peak, sample);
            }
        }

        public void Report(int frameBytes)
        {
            // Four samples of 0.5 and -0.5 are 16 bytes with a sum of squares of 1, so the root of
            // 1 / 4 is 0.5, and they make 2 frames. Without any packet the division would give
            // NaN, which JSON does not know.
            double rms = bytes == 0 ? 0 : Math.Sqrt(sumOfSquares / (bytes / sizeof(float)));
            SystemAudioCapture.Report(
                "level",
                SystemAudioCapture.Field("rms", rms),
                SystemAudioCapture.Field("peak", peak),
                SystemAudioCapture.Field("frames", bytes / frameBytes));
        }
    }

    /// <summary>
    /// `Activate` is called once a round and may be called again after a failure. The name and
    /// `IsAlsoConsole` are read after the first success, so a source can fill them in there.
    /// </summary>
    interface ISoundSource
    {
        string Mode { get; }
        /** Null when it is no single output. */
        string EndpointName { get; }
        /** Whether the output for calls is also the default one. Null for any other source. */
        bool? IsAlsoConsole { get; }
        IAudioClient Activate();
        /** Whether it has to be activated again to go on. */
        bool HasMoved();
    }

    class DefaultOutput : ISoundSource
    {
        const int Render = 0;
        const int RoleConsole = 0;
        const int RoleCommunications = 2;
        const int AnyContext = 23;

        readonly IMMDeviceEnumerator devices = (IMMDeviceEnumerator)new MMDeviceEnumerator();
        readonly bool isForCalls;
        bool skipsConsole;
        /// <summary>
        /// The output last activated. `HasMoved` compares the present default with it.
        /// </summary>
        string id;

        public DefaultOutput(bool isForCalls, bool skipsConsole)
        {
            this.isForCalls = isForCalls;
            this.skipsConsole = skipsConsole;
        }

        public string Mode
        {
            get { return isForCalls ? "endpoint-communications" : "endpoint-console"; }
        }

        public string EndpointName { get; private set; }

        public bool? IsAlsoConsole { get; private set; }

        public IAudioClient Activate()
        {
            IMMDevice output = FindDefault(isForCalls ? RoleCommunications : RoleConsole);
            id = output.GetId();
            // Compares the outputs behind the two roles by their IDs. For the default output it
            // stays null, and then `skipsConsole` has no effect.
            if (isForCalls) IsAlsoConsole = id == FindDefault(RoleConsole).GetId();
            // Not a `COMException`, so it ends the capture with an error event instead of another
            // try.
            if (skipsConsole && IsAlsoConsole == true) throw new InvalidOperationException("Calls use the default output");
            // Once it records, it stays with the output for calls, whichever that is.
            skipsConsole = false;
            EndpointName = ReadName(output);
            Guid clientId = typeof(IAudioClient).GUID;
            return (IAudioClient)output.Activate(ref clientId, AnyContext, IntPtr.Zero);
        }

        /// <summary>
        /// Asks Windows anew instead of being notified. If the lookup fails with a `COMException`,
        /// that leads to a new round as well.
        /// </summary>
        public bool HasMoved()
        {
            return FindDefault(isForCalls ? RoleCommunications : RoleConsole).GetId() != id;
        }

        IMMDevice FindDefault(int role)
        {
            return devices.GetDefaultAudioEndpoint(Render, role);
        }

        static string ReadName(IMMDevice output)
        {
            PropertyKey friendlyName = new PropertyKey
            {
                Category = new Guid("A45C254E-DF1C-4EFD-8020-67D146A850E0"),
                Number = 14,
            };
            PropVariant name;
            output.OpenPropertyStore(0).GetValue(ref friendlyName, out name);
            try
            {
                // Copies the text into a .NET string before `PropVariantClear` frees it. A value
                // of another type gives null, which is reported as such.
                return name.Type == PropVariant.Text ? Marshal.PtrToStringUni(name.First) : null;
            }
            finally
            {
                Native.PropVariantClear(ref name);
            }
        }
    }

    /** What all processes play, on any output, without one of them and its children. */
    class OtherProcesses : ISoundSource
    {
        const string Device = "VAD\\Process_Loopback";
        const int ProcessLoopback = 1;
        const int Exclude = 1;
        const int TimeoutMs = 5000;

        readonly uint processId;

        public OtherProcesses(uint processId)
        {
            this.processId = processId;
        }

        public string Mode
        {
            get { return "process-exclude"; }
        }

        public string EndpointName
        {
            get { return null; }
        }

        public bool? IsAlsoConsole
        {
            get { return null; }
        }

        /// <summary>
        /// It is bound to no single output, so a change of the default does not matter to it.
        /// </summary>
        public bool HasMoved()
        {
            return false;
        }

        public IAudioClient Activate()
        {
            // Three integers in the order in which Windows reads them, 12 bytes in all. The cast
            // keeps the bits of the ID.
            int[] parameters = { ProcessLoopback, (int)processId, Exclude };
            int length = parameters.Length * sizeof(int);
            IntPtr blob = Marshal.AllocHGlobal(length);
            try
            {
                Marshal.Copy(parameters, 0, blob, parameters.Length);
                // The variant holds just the length and the address of the blob, so the memory has
                // to outlast the call.
                PropVariant value = new PropVariant { Type = PropVariant.Blob, First = (IntPtr)length, Second = blob };
                Guid clientId = typeof(IAudioClient).GUID;
                Activation activation = new Activation();
                IActivateAudioInterfaceAsyncOperation operation;
                // Only begins the activation. The client comes later, through `operation`.
                Native.ActivateAudioInterfaceAsync(Device, ref clientId, ref value, activation, out operation);
                // A `TimeoutException` is not tried again by `CaptureUntilInputCloses`.
                if (!activation.Completed.WaitOne(TimeoutMs)) throw new TimeoutException("Windows does not answer");
                int result;
                object client;
                operation.GetActivateResult(out result, out client);
                // The activation has a result of its own, apart from that of the call which
                // fetches it. This throws for a failure and does nothing for a success.
                Marshal.ThrowExceptionForHR(result);
                return (IAudioClient)client;
            }
            finally
            {
                Marshal.FreeHGlobal(blob);
            }
        }

        /** Windows calls it on a thread of its own, and only if it is agile. */
        class Activation : IActivateAudioInterfaceCompletionHandler, IAgileObject
        {
            /// <summary>
            /// Stays set, so a completion that comes before the wait is not missed.
            /// </summary>
            public readonly ManualResetEvent Completed = new ManualResetEvent(false);

            public void ActivateCompleted(IActivateAudioInterfaceAsyncOperation operation)
            {
                // Only wakes the waiting thread, which fetches the result itself.
                Completed.Set();
            }
        }
    }

    // What Windows offers. Of each interface the methods stand in its order, up to the last one that is called.

    static class Flags
    {
        public const uint Loopback = 0x00020000;
        public const uint EventCallback = 0x00040000;
        public const uint ConvertFormat = 0x80000000;
        public const uint ConvertWell = 0x08000000;
        public const uint PacketIsSilent = 2;
    }

    static class Native
    {
        /// <summary>
        /// `PreserveSig = false` turns a failure code into an exception. `PropVariantClear` below
        /// returns its code instead.
        /// </summary>
        [DllImport("Mmdevapi.dll", ExactSpelling = true, PreserveSig = false)]
        public static extern void ActivateAudioInterfaceAsync(
            [MarshalAs(UnmanagedType.LPWStr)] string device,
            ref Guid interfaceId,
            ref PropVariant parameters,
            IActivateAudioInterfaceCompletionHandler handler,
            out IActivateAudioInterfaceAsyncOperation operation);

        [DllImport("ole32.dll", ExactSpelling = true)]
        public static extern int PropVariantClear(ref PropVariant value);
    }

    /// <summary>
    /// Windows expects 18 bytes without a gap. With the usual packing the size would be rounded up
    /// to 20.
    /// </summary>
    [StructLayout(LayoutKind.Sequential, Pack = 2)]
    struct WaveFormat
    {
        public const ushort Float = 3;
        public ushort Kind;
        public ushort Channels;
        public uint SampleRate;
        public uint BytesPerSecond;
        public ushort FrameBytes;
        public ushort SampleBits;
        public ushort ExtraBytes;
    }

    /// <summary>
    /// Category and number name a property only together.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    struct PropertyKey
    {
        public Guid Category;
        public uint Number;
    }

    /** A text is in `First`; of a blob that is the length, and `Second` the bytes. */
    [StructLayout(LayoutKind.Sequential)]
    struct PropVariant
    {
        public const ushort Text = 31;
        public const ushort Blob = 65;
        public ushort Type;
        /// <summary>
        /// The reserved fields put `First` at byte 8, where Windows looks for the value.
        /// </summary>
        public ushort Reserved1;
        public ushort Reserved2;
        public ushort Reserved3;
        public IntPtr First;
        public IntPtr Second;
    }

    /// <summary>
    /// Has no members of its own: `new` asks COM for the object with this ID, and the cast in
    /// `DefaultOutput` asks that for its interface.
    /// </summary>
    [ComImport, Guid("BCDE0395-E52F-467C-8E3D-C4579291692E")]
    class MMDeviceEnumerator { }

    [ComImport, Guid("A95664D2-9614-4F35-A746-DE8DB63617E6"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IMMDeviceEnumerator
    {
        /// <summary>
        /// Not called, but it holds its place. Calls go by position, so without it the next method
        /// would reach the wrong one.
        /// </summary>
        void EnumAudioEndpoints(int flow, int states, out IntPtr devices);
        IMMDevice GetDefaultAudioEndpoint(int flow, int role);
    }

    [ComImport, Guid("D666063F-1587-4E43-81F1-B948E807363F"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IMMDevice
    {
        [return: MarshalAs(UnmanagedType.IUnknown)]
        object Activate(ref Guid interfaceId, int context, IntPtr parameters);
        IPropertyStore OpenPropertyStore(int access);
        [return: MarshalAs(UnmanagedType.LPWStr)]
        string GetId();
    }

    [ComImport, Guid("886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IPropertyStore
    {
        int GetCount();
        PropertyKey GetAt(int index);
        void GetValue(ref PropertyKey key, out PropVariant value);
    }

    /// <summary>
    /// Failure codes arrive as exceptions, which is what the retries rely on. `IsFormatSupported`
    /// is the exception, since it has more than one code for success.
    /// </summary>
    [ComImport, Guid("1CB9AD4C-DBFA-4C32-B178-C2F568A703B2"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IAudioClient
    {
        void Initialize(int mode, uint flags, long duration, long period, ref WaveFormat format, IntPtr session);
        uint GetBufferSize();
        long GetStreamLatency();
        uint GetCurrentPadding();
        [PreserveSig]
        int IsFormatSupported(int mode, ref WaveFormat format, out IntPtr closest);
        IntPtr GetMixFormat();
        void GetDevicePeriod(out long usual, out long shortest);
        void Start();
        void Stop();
        void Reset();
        void SetEventHandle(IntPtr handle);
        [return: MarshalAs(UnmanagedType.IUnknown)]
        object GetService(ref Guid interfaceId);
    }

    [ComImport, Guid("C8ADBD64-E71E-48A0-A4DE-185C395CD317"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IAudioCaptureClient
    {
        /// <summary>
        /// Has to be followed by `ReleaseBuffer` with the same number of frames before the next
        /// packet can be fetched.
        /// </summary>
        void GetBuffer(out IntPtr data, out uint frames, out uint flags, out ulong devicePosition, out ulong clockPosition);
        void ReleaseBuffer(uint frames);
        uint GetNextPacketSize();
    }

    [ComImport, Guid("41D949AB-9862-444A-80F6-C261334DA5EB"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IActivateAudioInterfaceCompletionHandler
    {
        void ActivateCompleted(IActivateAudioInterfaceAsyncOperation operation);
    }

    [ComImport, Guid("72A22D78-CDE4-431D-B8CC-843A71199B6D"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IActivateAudioInterfaceAsyncOperation
    {
        void GetActivateResult(out int result, [MarshalAs(UnmanagedType.IUnknown)] out object activated);
    }

    /// <summary>
    /// Without methods: implementing it is the whole message, that the object may be called from
    /// any thread.
    /// </summary>
    [ComImport, Guid("94EA2B94-E9CC-49E0-C0FF-EE64CA8F5B90"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IAgileObject { }
}
