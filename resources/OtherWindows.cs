// Knows the windows of all programs, for whoever wants to record one. It takes a command from each line of its input,
// answers it with a line that begins with "=", and ends with its input. Windows PowerShell compiles it, which knows C# 5
// and no later.
//
//   list                               ID:TITLE for each window that can be seen, the topmost first
//   picture WIDTH HEIGHT TARGET        WIDTHxHEIGHT:PIXELS that fit into this size
//   mark ID TEXT                       puts it at the end of a title
//   unmark
//   hide-sharing-bar PID               "ok" once that browser has shown its bar
//
// Without a result the answer is "ok" or "failed".
//
// With TARGET and COLOUR as arguments it draws a border instead, and writes a line whenever the window begins to be
// visible, minimised, hidden or gone. A target is window:ID, or area:X,Y,WIDTH,HEIGHT in pixels. Texts are base64.

// PowerShell takes every warning for an error. This one is about fields that only Windows writes.
#pragma warning disable 649

using System;
using System.Collections.Generic;
using System.Drawing;
using System.Drawing.Drawing2D;
using System.Drawing.Imaging;
using System.Runtime.InteropServices;
using System.Text;
using System.Threading;
using System.Windows.Forms;

namespace Quorvel
{
    /// <summary>
    /// Serves one of two roles, depending on whether there are arguments. Without them `Run` is a
    /// loop on one thread: it splits a line, `Answer` chooses the command, `Picture` or `Native`
    /// does the work, and one line goes back before the next is read, so a slow picture holds up
    /// what follows. With them the process becomes a `Border`, which follows its target by a timer
    /// until the input ends. Between commands the marked title is the only thing remembered.
    /// </summary>
    public static class OtherWindows
    {
        /// <summary>
        /// Has a meaning only while `mark` is not null.
        /// </summary>
        static IntPtr markedWindow;
        /// <summary>
        /// Null while no title is marked. `Unmark` needs the exact text to find it again at the end
        /// of the title.
        /// </summary>
        static string mark;

        public static void Run(string[] args)
        {
            // Has to come first: the setting belongs to this thread, which later measures the
            // windows and also creates the border.
            Native.CountInPixels();
            if (args.Length > 0)
            {
                // The colour comes without its "#", as FF0000 for red. `Application.Run` supplies
                // the message loop without which the timer of the border would not tick.
                Application.Run(new Border(Target.Parse(args[0]), ColorTranslator.FromHtml("#" + args[1])));
                return;
            }
            string line;
            while ((line = Console.In.ReadLine()) != null)
            {
                string answer;
                try
                {
                    // Whatever a command throws, be it a missing argument, a number that can't be
                    // parsed or a window that gives no picture, becomes "failed". So the caller
                    // gets one answer for one line and the loop goes on. Two spaces in a row make
                    // an empty part and shift the arguments behind it.
                    answer = Answer(line.Split(' '));
                }
                catch (Exception error)
                {
                    Console.Error.WriteLine(error.Message);
                    answer = "failed";
                }
                Console.Out.WriteLine("=" + answer);
                Console.Out.Flush();
            }
            // The end of the input takes the mark away too, so that it does not stay in the title
            // of a program that goes on running.
            Unmark();
        }

        static string Answer(string[] command)
        {
            switch (command[0])
            {
                case "list":
                    return List();
                case "picture":
                    // For "picture 640 400 window:1234" the target is part 3 and the size is parts
                    // 1 and 2.
                    return Picture.Take(Target.Parse(command[3]), new Size(int.Parse(command[1]), int.Parse(command[2])));
                case "mark":
                    return Mark(new IntPtr(long.Parse(command[1])), Decode(command[2])) ? "ok" : "failed";
                case "unmark":
                    Unmark();
                    return "ok";
                case "hide-sharing-bar":
                    return HideSharingBar(uint.Parse(command[1])) ? "ok" : "failed";
                default:
                    return "failed";
            }
        }

        /// <summary>
        /// `EnumWindows` goes from the topmost window down and returns after its last callback, so
        /// the list is in that order and complete when it is joined. Base64 has neither spaces nor
        /// colons, which keeps the separators clear: a window 1234 called Notes becomes
        /// "1234:Tm90ZXM=". Without windows the answer is a bare "=".
        /// </summary>
        static string List()
        {
            List<string> windows = new List<string>();
            Native.EnumWindows(delegate(IntPtr window, IntPtr nothing)
            {
                string title = Native.TitleOf(window);
                if (title != "" && IsWanted(window)) windows.Add(window.ToInt64() + ":" + Encode(title));
                return true;
            }, IntPtr.Zero);
            return string.Join(" ", windows.ToArray());
        }

        /** The same windows as in the taskbar. */
        static bool IsWanted(IntPtr window)
        {
            long style = Native.GetWindowLong(window, Native.ExtendedStyle);
            // A window with an owner, such as a dialog, counts as a tool here. `AppWindow`
            // outweighs both signs, because it asks for a place in the taskbar.
            bool isTool = (style & Native.ToolWindow) != 0 || Native.GetWindow(window, Native.Owner) != IntPtr.Zero;
            return Native.StateOf(window) == "visible" && window != Native.GetShellWindow()
                && (!isTool || (style & Native.AppWindow) != 0);
        }

        /// <summary>
        /// Removes an earlier mark first, so that at most one title carries one. The fields are set
        /// after the title has been changed; when that fails, there is nothing for `Unmark` to
        /// undo.
        /// </summary>
        static bool Mark(IntPtr window, string text)
        {
            Unmark();
            if (!Native.IsWindow(window) || !Native.SetWindowText(window, Native.TitleOf(window) + text)) return false;
            markedWindow = window;
            mark = text;
            return true;
        }

        /** The program may have changed the title since. */
        static void Unmark()
        {
            if (mark == null) return;
            string title = Native.TitleOf(markedWindow);
            // Cuts only when the mark is still at the end: "Notes #7" with the mark " #7" has 8 -
            // 3 = 5 characters left, "Notes". A title that the program has replaced stays as it
            // is, and a closed window has an empty one.
            if (title.EndsWith(mark)) Native.SetWindowText(markedWindow, title.Substring(0, title.Length - mark.Length));
            mark = null;
        }

        /** It would be in the picture. The capture goes on without it. */
        static bool HideSharingBar(uint browser)
        {
            bool wasThere = false;
            Native.EnumWindows(delegate(IntPtr window, IntPtr nothing)
            {
                uint owner;
                Native.GetWindowThreadProcessId(window, out owner);
                // Returning true means "go on to the next window", not "found". The result travels
                // in `wasThere`.
                if (owner != browser || !Native.IsWindowVisible(window)) return true;
                if (!Native.TitleOf(window).Contains(" is sharing ")) return true;
                // 0 hides the window, and `ShowWindow` returns whether it was visible before.
                // While the bar has not appeared, the answer is "failed", and the caller can ask
                // again.
                wasThere = Native.ShowWindow(window, 0);
                return true;
            }, IntPtr.Zero);
            return wasThere;
        }

        /// <summary>
        /// Makes a title one word of plain ASCII, so that spaces or line breaks in it can't break
        /// up the answer.
        /// </summary>
        static string Encode(string text)
        {
            return Convert.ToBase64String(Encoding.UTF8.GetBytes(text));
        }

        static string Decode(string text)
        {
            return Encoding.UTF8.GetString(Convert.FromBase64String(text));
        }
    }

    /// <summary>
    /// Holds either a window or an area. `Window` decides which one counts, so test it before using
    /// `Area`, which stays empty for a window.
    /// </summary>
    struct Target
    {
        /** Zero for an area. */
        public IntPtr Window;
        public Rectangle Area;

        /// <summary>
        /// "window:1234" sets `Window` to 1234; "area:10,20,300,200" gives a rectangle 300 wide and
        /// 200 high at 10,20. Any other word before the colon is read as an area. Missing or
        /// malformed numbers throw, which `Run` turns into "failed".
        /// </summary>
        public static Target Parse(string text)
        {
            Target target = new Target();
            string[] parts = text.Split(':');
            if (parts[0] == "window")
            {
                target.Window = new IntPtr(long.Parse(parts[1]));
                return target;
            }
            int[] numbers = Array.ConvertAll(parts[1].Split(','), int.Parse);
            target.Area = new Rectangle(numbers[0], numbers[1], numbers[2], numbers[3]);
            return target;
        }
    }

    static class Picture
    {
        public static string Take(Target target, Size largest)
        {
            using (Bitmap whole = target.Window == IntPtr.Zero ? OfScreen(target.Area) : OfWindow(target.Window))
            using (Bitmap small = Shrink(whole, largest))
            {
                // The pixels are raw, four bytes for each in the order blue, green, red, unused,
                // with the top row first. 320x180 makes 230,400 bytes, or 307,200 characters of
                // base64.
                return small.Width + "x" + small.Height + ":" + Convert.ToBase64String(ReadPixels(small));
            }
        }

        /// <summary>
        /// Copies what the screen shows there, including windows that lie on top. `Take` disposes
        /// of the bitmap.
        /// </summary>
        static Bitmap OfScreen(Rectangle area)
        {
            Bitmap picture = new Bitmap(area.Width, area.Height, PixelFormat.Format32bppRgb);
            using (Graphics graphics = Graphics.FromImage(picture)) graphics.CopyFromScreen(area.Location, Point.Empty, area.Size);
            return picture;
        }

        /** Also of what other windows cover. */
        static Bitmap OfWindow(IntPtr window)
        {
            // It would have to draw itself.
            if (Native.IsHungAppWindow(window)) throw new InvalidOperationException("The window does not answer");
            Rectangle frame = Native.BoundsOf(window);
            // `PrintWindow` draws from the outer corner, so the bitmap needs the outer size,
            // although only the visible frame is kept.
            Rectangle whole = Native.OuterBoundsOf(window);
            using (Bitmap drawn = new Bitmap(whole.Width, whole.Height, PixelFormat.Format32bppRgb))
            {
                using (Graphics graphics = Graphics.FromImage(drawn))
                {
                    IntPtr context = graphics.GetHdc();
                    bool isDrawn = Native.PrintWindow(window, context, Native.RenderFullContent);
                    // The graphics object is locked while its context is lent out, so it is given
                    // back before the result is looked at.
                    graphics.ReleaseHdc(context);
                    if (!isDrawn) throw new InvalidOperationException("The window gave no picture");
                }
                // Around the frame there is room for a shadow.
                frame.Offset(-whole.X, -whole.Y);
                // With the outer corner at 93,100 and the frame at 100,100, the frame now starts
                // at 7,0 in the bitmap. `Clone` throws for a rectangle that reaches beyond the
                // bitmap, hence the intersection.
                frame.Intersect(new Rectangle(Point.Empty, whole.Size));
                return drawn.Clone(frame, drawn.PixelFormat);
            }
        }

        static Bitmap Shrink(Bitmap whole, Size largest)
        {
            // The tighter side decides, and 1 keeps small pictures from being enlarged. 1920x1080
            // into 640x640 gives the smaller of 0.333 and 0.593, thus 640x360. Without the casts
            // the division would be one of integers and give 0.
            double scale = Math.Min(1, Math.Min((double)largest.Width / whole.Width, (double)largest.Height / whole.Height));
            // A very flat picture could round to 0, which `Bitmap` refuses: 4000x2 into 400x400
            // has a height of 0.2, which becomes 1.
            int width = Math.Max(1, (int)Math.Round(whole.Width * scale));
            int height = Math.Max(1, (int)Math.Round(whole.Height * scale));
            Bitmap small = new Bitmap(width, height, PixelFormat.Format32bppRgb);
            using (Graphics graphics = Graphics.FromImage(small))
            {
                graphics.InterpolationMode = InterpolationMode.HighQualityBilinear;
                graphics.PixelOffsetMode = PixelOffsetMode.HighQuality;
                graphics.DrawImage(whole, new Rectangle(0, 0, width, height));
            }
            return small;
        }

        static byte[] ReadPixels(Bitmap picture)
        {
            Rectangle all = new Rectangle(Point.Empty, picture.Size);
            BitmapData data = picture.LockBits(all, ImageLockMode.ReadOnly, PixelFormat.Format32bppRgb);
            // At 32 bits a pixel the rows have no padding between them, so a single copy takes
            // them all. A format with 24 bits would need a copy row by row.
            byte[] pixels = new byte[picture.Width * picture.Height * 4];
            Marshal.Copy(data.Scan0, pixels, 0, pixels.Length);
            picture.UnlockBits(data);
            return pixels;
        }
    }

    /** It stays above other windows and lets the mouse through. */
    class Border : Form
    {
        const int Thickness = 3;
        const int FollowMs = 50;
        /** Another window may have been put above it. */
        const int RaiseMs = 2000;

        readonly Target target;
        readonly System.Windows.Forms.Timer timer = new System.Windows.Forms.Timer();
        /// <summary>
        /// The state last written to the output. It is null at first, so the first tick reports one
        /// in any case.
        /// </summary>
        string state;
        Rectangle place;
        /// <summary>
        /// Counted in ticks rather than measured: 40 ticks of 50 ms make the 2000 of `RaiseMs`.
        /// </summary>
        int sinceRaisedMs;

        public Border(Target target, Color colour)
        {
            this.target = target;
            FormBorderStyle = FormBorderStyle.None;
            AutoScaleMode = AutoScaleMode.None;
            ShowInTaskbar = false;
            StartPosition = FormStartPosition.Manual;
            // A single pixel out of the way, until the first tick has found the real place.
            Bounds = new Rectangle(-100, -100, 1, 1);
            BackColor = colour;
            // A window through which the mouse goes is drawn only with an opacity of its own.
            Opacity = 0.99;
            timer.Interval = FollowMs;
            // This timer ticks in the message loop, on the thread that owns the form, so `Follow`
            // needs no lock.
            timer.Tick += delegate { Follow(); };
            timer.Start();
            Thread input = new Thread(EndWithInput);
            input.IsBackground = true;
            input.Start();
        }

        /// <summary>
        /// Showing the border must not take the focus from the program in use.
        /// </summary>
        protected override bool ShowWithoutActivation
        {
            get { return true; }
        }

        protected override CreateParams CreateParams
        {
            get
            {
                CreateParams parameters = base.CreateParams;
                // `Layered` and `Transparent` together let the mouse through. `ToolWindow` keeps
                // the border out of the taskbar and, through `IsWanted`, out of the list of
                // windows.
                parameters.ExStyle |= Native.Topmost | Native.Transparent | Native.ToolWindow | Native.Layered | Native.NoActivate;
                return parameters;
            }
        }

        /// <summary>
        /// Runs on its own thread because reading blocks. What it reads is ignored; the end of the
        /// input ends the process, whatever the form is doing.
        /// </summary>
        static void EndWithInput()
        {
            while (Console.In.Read() >= 0) { }
            Environment.Exit(0);
        }

        void Follow()
        {
            string now = target.Window == IntPtr.Zero ? "visible" : Native.StateOf(target.Window);
            // Empty for a window. While that is minimised or hidden, `place` becomes empty too,
            // and its return counts as a change of size.
            Rectangle wanted = target.Area;
            if (now == "visible" && target.Window != IntPtr.Zero) wanted = Native.BoundsOf(target.Window);
            sinceRaisedMs += FollowMs;
            if (now == state && wanted == place && sinceRaisedMs < RaiseMs) return;

            sinceRaisedMs = 0;
            // The region is relative to the border's own corner, so a mere move does not need a
            // new one.
            if (now == "visible" && wanted.Size != place.Size) CutOut(wanted.Size);
            place = wanted;
            uint flags = Native.KeepFocus | (now == "visible" ? Native.Show : Native.Hide);
            // Besides moving it, this puts the border on top again, which is why it is also called
            // when nothing has changed for `RaiseMs`.
            Native.SetWindowPos(Handle, Native.AboveAll, place.X, place.Y, place.Width, place.Height, flags);
            if (now == state) return;
            state = now;
            Console.Out.WriteLine(now);
            Console.Out.Flush();
        }

        /// <summary>
        /// Leaves a ring inside the edges of the target. For 100x50 the hole starts at 3,3 and
        /// measures 94x44.
        /// </summary>
        void CutOut(Size size)
        {
            Rectangle inside = new Rectangle(Point.Empty, size);
            Region frame = new Region(inside);
            inside.Inflate(-Thickness, -Thickness);
            frame.Exclude(inside);
            Region = frame;
        }
    }

    static class Native
    {
        public const int ExtendedStyle = -20;
        public const int Topmost = 0x8;
        public const int Transparent = 0x20;
        public const int ToolWindow = 0x80;
        public const int AppWindow = 0x40000;
        public const int Layered = 0x80000;
        public const int NoActivate = 0x8000000;
        public const uint Owner = 4;
        public const uint RenderFullContent = 2;
        public const uint KeepFocus = 0x10;
        public const uint Show = 0x40;
        public const uint Hide = 0x80;
        public static readonly IntPtr AboveAll = new IntPtr(-1);
        const int FrameBounds = 9;
        const int Cloaked = 14;
        const int PerMonitorAware = -3;

        /// <summary>
        /// Windows fills the fields by position, so their order matters. `Right` and `Bottom` lie
        /// just outside: 100 to 900 is a width of 800.
        /// </summary>
        public struct Edges
        {
            public int Left;
            public int Top;
            public int Right;
            public int Bottom;

            public Rectangle ToRectangle()
            {
                return Rectangle.FromLTRB(Left, Top, Right, Bottom);
            }
        }

        public delegate bool OnWindow(IntPtr window, IntPtr nothing);

        [DllImport("user32.dll")] public static extern bool EnumWindows(OnWindow onWindow, IntPtr nothing);
        [DllImport("user32.dll")] public static extern bool IsWindow(IntPtr window);
        [DllImport("user32.dll")] public static extern bool IsWindowVisible(IntPtr window);
        [DllImport("user32.dll")] public static extern bool IsHungAppWindow(IntPtr window);
        [DllImport("user32.dll")] public static extern IntPtr GetShellWindow();
        [DllImport("user32.dll")] public static extern IntPtr GetWindow(IntPtr window, uint relation);
        [DllImport("user32.dll")] public static extern int GetWindowLong(IntPtr window, int index);
        [DllImport("user32.dll")] public static extern uint GetWindowThreadProcessId(IntPtr window, out uint process);
        [DllImport("user32.dll")] public static extern bool PrintWindow(IntPtr window, IntPtr context, uint flags);
        [DllImport("user32.dll")] public static extern bool ShowWindow(IntPtr window, int command);
        [DllImport("user32.dll")]
        public static extern bool SetWindowPos(IntPtr window, IntPtr after, int x, int y, int width, int height, uint flags);
        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        public static extern bool SetWindowText(IntPtr window, string text);
        [DllImport("user32.dll", CharSet = CharSet.Unicode)]
        static extern int GetWindowText(IntPtr window, StringBuilder text, int length);
        [DllImport("user32.dll")] static extern bool IsIconic(IntPtr window);
        [DllImport("user32.dll")] static extern bool GetWindowRect(IntPtr window, out Edges edges);
        [DllImport("user32.dll")] static extern bool SetProcessDPIAware();
        [DllImport("user32.dll")] static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
        [DllImport("dwmapi.dll")]
        static extern int DwmGetWindowAttribute(IntPtr window, int attribute, out Edges edges, int size);
        [DllImport("dwmapi.dll")]
        static extern int DwmGetWindowAttribute(IntPtr window, int attribute, out int value, int size);

        /** Otherwise Windows answers in units that depend on each display's scaling. */
        public static void CountInPixels()
        {
            // Older versions of Windows lack the function, which shows only when it is called. The
            // older one knows a single scale for the whole process.
            try
            {
                SetThreadDpiAwarenessContext(new IntPtr(PerMonitorAware));
            }
            catch (EntryPointNotFoundException)
            {
                SetProcessDPIAware();
            }
        }

        public static string TitleOf(IntPtr window)
        {
            // Room for 1023 characters and the closing zero; a longer title is cut. Without a
            // title, or without the window, the text stays empty.
            StringBuilder title = new StringBuilder(1024);
            GetWindowText(window, title, title.Capacity);
            return title.ToString();
        }

        public static string StateOf(IntPtr window)
        {
            // The order matters: Windows also calls a minimised window visible, so that has to be
            // asked before visibility.
            if (!IsWindow(window)) return "gone";
            if (IsIconic(window)) return "minimised";
            int cloaked;
            // As on another virtual desktop.
            bool isCloaked = DwmGetWindowAttribute(window, Cloaked, out cloaked, sizeof(int)) == 0 && cloaked != 0;
            // A cloaked window still counts as visible for `IsWindowVisible`, so both are needed.
            // If the attribute can't be read, the window passes as not cloaked.
            return IsWindowVisible(window) && !isCloaked ? "visible" : "hidden";
        }

        /** As the person sees it. */
        public static Rectangle BoundsOf(IntPtr window)
        {
            Edges edges;
            int size = Marshal.SizeOf(typeof(Edges));
            // 0 means success. Otherwise the outer bounds have to do, which may include the room
            // for the shadow.
            return DwmGetWindowAttribute(window, FrameBounds, out edges, size) == 0 ? edges.ToRectangle() : OuterBoundsOf(window);
        }

        public static Rectangle OuterBoundsOf(IntPtr window)
        {
            Edges edges;
            GetWindowRect(window, out edges);
            return edges.ToRectangle();
        }
    }
}
