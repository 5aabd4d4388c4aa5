// Stands in for the serializer of the .NET Framework, which the runtime under Wine doesn't have. Like that one it gives
// dictionaries, arrays, integers, decimals, texts, truth values and null, and refuses texts over the set length.

using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.Text;

namespace System.Web.Script.Serialization
{
    public class JavaScriptSerializer
    {
        int maxJsonLength = 2097152;
        string text;
        int at;

        public int MaxJsonLength { get { return maxJsonLength; } set { maxJsonLength = value; } }

        public string Serialize(object value)
        {
            var json = new StringBuilder();
            Write(json, value);
            Check(json.Length);
            return json.ToString();
        }

        public object DeserializeObject(string input)
        {
            Check(input.Length);
            text = input;
            at = 0;
            object value = Read();
            if (Next() != '\0') throw new ArgumentException("Invalid JSON primitive: " + text.Substring(at) + ".");
            return value;
        }

        void Check(int length)
        {
            if (length > maxJsonLength)
                throw new InvalidOperationException("The length of the string exceeds the value set on the maxJsonLength property.");
        }

        static void Write(StringBuilder json, object value)
        {
            if (value == null) json.Append("null");
            else if (value is string) WriteText(json, (string)value);
            else if (value is bool) json.Append((bool)value ? "true" : "false");
            else if (value is IDictionary)
            {
                string separator = "{";
                foreach (DictionaryEntry entry in (IDictionary)value)
                {
                    json.Append(separator);
                    WriteText(json, (string)entry.Key);
                    json.Append(':');
                    Write(json, entry.Value);
                    separator = ",";
                }
                json.Append(separator == "{" ? "{}" : "}");
            }
            else if (value is IEnumerable)
            {
                string separator = "[";
                foreach (object entry in (IEnumerable)value)
                {
                    json.Append(separator);
                    Write(json, entry);
                    separator = ",";
                }
                json.Append(separator == "[" ? "[]" : "]");
            }
            else json.Append(Convert.ToString(value, CultureInfo.InvariantCulture));
        }

        static void WriteText(StringBuilder json, string value)
        {
            json.Append('"');
            foreach (char letter in value)
                if (letter == '"' || letter == '\\') json.Append('\\').Append(letter);
                else if (letter < ' ') json.Append("\\u").Append(((int)letter).ToString("x4"));
                else json.Append(letter);
            json.Append('"');
        }

        object Read()
        {
            char first = Next();
            if (first == '{') return ReadRecord();
            if (first == '[') return ReadList();
            if (first == '"') return ReadText();
            int start = at;
            while (at < text.Length && ",]} ".IndexOf(text[at]) < 0) at++;
            string word = text.Substring(start, at - start);
            if (word == "null") return null;
            if (word == "true" || word == "false") return word == "true";
            int whole;
            if (int.TryParse(word, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out whole)) return whole;
            decimal number;
            if (decimal.TryParse(word, NumberStyles.Float, CultureInfo.InvariantCulture, out number)) return number;
            throw new ArgumentException("Invalid JSON primitive: " + word + ".");
        }

        Dictionary<string, object> ReadRecord()
        {
            var record = new Dictionary<string, object>();
            for (at++; Next() != '}';)
            {
                if (text[at] == ',') at++;
                Next();
                string name = ReadText();
                if (Next() != ':') throw new ArgumentException("Invalid object passed in, ':' or '}' expected.");
                at++;
                record[name] = Read();
            }
            at++;
            return record;
        }

        object[] ReadList()
        {
            var list = new List<object>();
            for (at++; Next() != ']';)
            {
                if (text[at] == ',') at++;
                list.Add(Read());
            }
            at++;
            return list.ToArray();
        }

        string ReadText()
        {
            var value = new StringBuilder();
            for (at++; text[at] != '"'; at++)
            {
                if (text[at] != '\\')
                {
                    value.Append(text[at]);
                    continue;
                }
                char kind = text[++at];
                int place = "nrtbf".IndexOf(kind);
                if (kind == 'u')
                {
                    value.Append((char)int.Parse(text.Substring(at + 1, 4), NumberStyles.HexNumber));
                    at += 4;
                }
                else value.Append(place < 0 ? kind : "\n\r\t\b\f"[place]);
            }
            at++;
            return value.ToString();
        }

        /// The next letter that is no space, or zero at the end.
        char Next()
        {
            while (at < text.Length && char.IsWhiteSpace(text[at])) at++;
            return at < text.Length ? text[at] : '\0';
        }
    }
}
